#pragma once

#include "ORVAWidgetsExport.h"

#include <array>
#include <QFrame>
#include <QLabel>
#include <QPixmap>

/// The picture of the splash screen with its texts, pictograms and progress bar.
class ORVASplashScreenLabel : public QLabel
{
    Q_OBJECT
public:
    explicit ORVASplashScreenLabel(QWidget* parent) : QLabel(parent) {}
    void showMessage(const QString& message, float progress);
    void setInfoString(const QString& info) { _info = info; }
    void setVersionString(const QString& version) { _version = version; }
    void setPictogram(uint index, const QPixmap& image);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QString _info;
    QString _version;
    QString _message;
    float _progress = 0;
    std::array<QPixmap, 4> _pictograms;
};

/// Shown while the program starts. What it is told appears at once, without the event loop.
class ORVAWIDGETS_EXPORT ORVASplashScreen : public QFrame
{
    Q_OBJECT
public:
    ORVASplashScreen(QWidget* parent, const QPixmap& picture);
    void setVisible(bool visible) override;

public slots:
    void setPictogram(uint idx, const QPixmap& image);
    void showMessage(const QString& message);
    /// progress from 0, without a bar, to 1
    void showMessage(const QString& message, float progress);
    void setInfoString(const QString& info);
    void setVersionString(const QString& version);

private:
    ORVASplashScreenLabel* _label;
};
