#pragma once

#include "ORVAField.h"

#include <QVariant>

#include <boost/shared_ptr.hpp>

namespace Tagwood {
class Tag;
class Tree;
} // namespace Tagwood

/// An image connector. Holds no image: it asks the kernel about the output at the start of its connection chain.
///
/// Without such an output every query gives its empty answer: 0, "invalid" or a list of zeros.
class ORVAFIELDS_EXPORT ORVAImageField : public ORVAField
{
    Q_OBJECT

public:
    explicit ORVAImageField(QObject* parent);
    ~ORVAImageField() override;

public slots:
    void setStringValue(const QString& value) override;

    /// Bytes that the kernel holds for the image.
    qint64 usedPages();
    qint64 usedMemImg();
    /// These free what the kernel holds.
    void clearPages();
    void clearMemImg();
    void clear();

    bool isValid();
    int sizeX();
    int sizeY();
    int sizeZ();
    int sizeC();
    int sizeT();
    int sizeU();
    QVariantList size3D();
    QVariantList size6D();
    QString dataType();
    /// Four rows of four numbers, the translation in the last column.
    QVariantList worldToVoxelMatrix();
    QVariantList voxelToWorldMatrix();
    QVariantList pageSize6D();
    double voxelSizeX();
    double voxelSizeY();
    double voxelSizeZ();
    QVariantList voxelSize();
    /// Take and give three coordinates; empty for any other list or without an image.
    QVariantList mapWorldToVoxel(const QVariantList& vector);
    QVariantList mapVoxelToWorld(const QVariantList& vector);
    double minValue();
    double maxValue();

    /// The text of a DICOM tag, by keyword ("PatientName") with all its values, by key ("(0010,0010)") the first one;
    /// null when the image has no such tag.
    QString getDicomTagValueByName(const QString& name);
    QString getDicomTagValueByKey(const QString& name);
    /// "valid", and for a tag that is there also "stringValue", "vr", "isString", "isNumeric", "isInteger"; for numbers
    /// also "value" and "values".
    QVariantMap getDicomTagByName(const QString& name);
    QVariantMap getDicomTagByKey(const QString& name);

    /// Connect the real inputs behind this field and the proxies after it straight with the kernel output before them.
    void doDirectDisconnect();
    void doDirectConnect();

    QString debugString();
    QString additionalToolTipInfo() override;
    void setFromField(ORVAField* field) override;
    void delegateDisconnecting() override;
    void delegateDisconnected() override;
    void delegateConnected() override;
    void updateKXField() override;
    void updateInventorField() override;
    bool needsToBeStored() override;
    /// "1.50 Kb"
    static QString stringFromLong(qint64 size);
    static QVariantList arrayToValueList(const float* matrix);

protected:
    QString valueKey() override;
    /// Null when the image has no DICOM tags.
    boost::shared_ptr<const Tagwood::Tree> getDicomTree();
    /// What cannot be given for the tag is left out.
    QVariantMap createMapFromTag(const boost::shared_ptr<const Tagwood::Tag>& tag);

private:
    QVariantList
    map(const QVariantList& vector, int (*kernelMap)(void*, float, float, float, float*, float*, float*),
        const char* name);
    void forInputsBehindProxies(void (ORVAImageField::*operation)(void* output));
    void connectDirectly(void* output);
    void disconnectDirectly(void* output);
};
