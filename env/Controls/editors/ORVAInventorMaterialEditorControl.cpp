#include "ORVAInventorMaterialEditorControl.h"

#include "ORVAColorWidget.h"
#include "ORVAFloatFieldSlider.h"
#include "ORVAMessage.h"

#include <QCoreApplication>
#include <QGridLayout>
#include <QLabel>

namespace {

class ORVAInventorMaterialEditor : public QWidget
{
    Q_DECLARE_TR_FUNCTIONS(ORVAInventorMaterialEditor)
public:
    /// Without a material the editors are bound to nothing.
    ORVAInventorMaterialEditor(QWidget* parent, ORVAModule* material) : QWidget(parent)
    {
        auto* const grid = new QGridLayout(this);
        grid->setContentsMargins(8, 8, 8, 8);
        grid->setSpacing(6);
        grid->setColumnStretch(1, 1);
        grid->setColumnMinimumWidth(1, 16 * fontMetrics().averageCharWidth());
        int row = 0;
        const auto addRow = [&](const QString& label, auto* editor, const char* field) {
            grid->addWidget(new QLabel(label, this), row, 0);
            grid->addWidget(editor, row++, 1);
            editor->setField(material ? material->field(QLatin1String(field)) : nullptr);
        };
        addRow(tr("Ambient Color:"), new ORVAColorWidget(this), "ambientColor");
        addRow(tr("Diffuse Color:"), new ORVAColorWidget(this), "diffuseColor");
        addRow(tr("Emissive Color:"), new ORVAColorWidget(this), "emissiveColor");
        addRow(tr("Specular Color:"), new ORVAColorWidget(this), "specularColor");
        addRow(tr("Shininess:"), new ORVAFloatFieldSlider(this), "shininess");
        addRow(tr("Transparency:"), new ORVAFloatFieldSlider(this), "transparency");
    }
};

} // namespace

ORVAInventorMaterialEditorControl::ORVAInventorMaterialEditorControl()
{
    _ignoreAutoLayout = true;
    _expandX = true;
    _expandY = true;
}

void ORVAInventorMaterialEditorControl::setup(QWidget* parent)
{
    const bool isMaterial = _module->type() == QLatin1String("SoMaterial");
    if (!isMaterial) {
        orvaSemanticError(_tree) << "attached module is not a material";
    }
    _widget = new ORVAInventorMaterialEditor(parent, isMaterial ? _module.data() : nullptr);
}

#include "moc_ORVAInventorMaterialEditorControl.cpp"
