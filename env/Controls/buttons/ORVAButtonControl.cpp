#include "ORVAButtonControl.h"

#include "ORVAPushButton.h"
#include "ORVATriggerField.h"
#include "ORVAUtils.h"

ORVAButtonControl::ORVAButtonControl()
{
    _alignsWith = AlignsWith::Lines;
    _expandX = true;
    _expandY = true;
}

void ORVAButtonControl::setup(QWidget* parent)
{
    static const QString* const titleTag = ORVATree::constString("title");

    ORVATree* const title = constFindLocal(titleTag);
    const QString text = title ? _module->translate(title)
                               : _module->translate(ORVAUtils::getAutomaticFieldTitle(_tree->getValue(), true));
    _button = new ORVAPushButton(_scaleFactor, text, parent);
    _widget = _button;
    bindField(_button);
    if (auto* trigger = qobject_cast<ORVATriggerField*>(_field)) {
        _button->setRepresentedObject(trigger->representedKXField());
    }
}

void ORVAButtonControl::setupTypicalTags()
{
    static const QString* const titleFieldTag = ORVATree::constString("titleField");
    static const QString* const imageTag = ORVATree::constString("image");
    static const QString* const borderTag = ORVATree::constString("border");

    if (ORVATree* titleField = constFindLocal(titleFieldTag)) {
        _titleField = lookupField(titleField);
        if (_titleField) {
            _observer.observe(_titleField, [this] { fieldChanged(); });
            fieldChanged();
        }
    }
    if (ORVATree* image = constFindLocal(imageTag)) {
        setPixmap(readPixmap(image));
    }
    if (ORVATree* border = constFindLocal(borderTag)) {
        _button->setFlat(!border->boolValue());
    }
    setupKeyTags();
    QIcon icon;
    if (createIconSet(icon, nullptr, false)) {
        _button->setIcon(icon);
        _button->setIconSize(icon.availableSizes().value(0, _button->iconSize()));
    }
    if (QMenu* menu = createPopupMenu()) {
        _button->setMenu(menu);
    }
    setupCommandTags();
}

void ORVAButtonControl::fieldChanged()
{
    if (_titleField) {
        setTitle(_titleField->stringValue());
    }
}

void ORVAButtonControl::setTitle(const QString& title)
{
    _button->setText(title);
}

void ORVAButtonControl::setPixmapFile(const QString& filename)
{
    setPixmap(readPixmap(filename));
}

void ORVAButtonControl::setPixmap(const QPixmap& pixmap)
{
    _button->setIcon(pixmap);
    _button->setIconSize(pixmap.size());
}

#include "moc_ORVAButtonControl.cpp"
