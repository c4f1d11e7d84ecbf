#include "ORVALabelControl.h"

#include "ORVAEnumResolve.h"
#include "ORVALabel.h"
#include "ORVAMessage.h"
#include "ORVARotatedLabel.h"

namespace {

const QHash<QString, Qt::Alignment>& textAlignments()
{
    static const QHash<QString, Qt::Alignment> table = {
        {"auto", {}},
        {"topleft", Qt::AlignTop | Qt::AlignLeft},
        {"top", Qt::AlignTop | Qt::AlignCenter},
        {"topcenter", Qt::AlignTop | Qt::AlignCenter},
        {"topright", Qt::AlignTop | Qt::AlignRight},
        {"left", Qt::AlignLeft},
        {"center", Qt::AlignCenter},
        {"right", Qt::AlignRight},
        {"bottomleft", Qt::AlignBottom | Qt::AlignLeft},
        {"bottom", Qt::AlignBottom | Qt::AlignCenter},
        {"bottomcenter", Qt::AlignBottom | Qt::AlignCenter},
        {"bottomright", Qt::AlignBottom | Qt::AlignRight}};
    return table;
}

} // namespace

ORVALabelControl::ORVALabelControl()
{
    _alignsWith = AlignsWith::Lines;
    _expandX = true;
    _expandY = true;
}

void ORVALabelControl::setup(QWidget* parent)
{
    static const QString* const titleTag = ORVATree::constString("title");
    static const QString* const rotateTag = ORVATree::constString("rotate");
    static const QString* const maxLengthTag = ORVATree::constString("maxLength");

    ORVATree* const title = constFindLocal(titleTag);
    const QString text = _module->translate(title ? title : _tree.get());
    ORVATree* const rotate = constFindLocal(rotateTag);
    const QString rotation = rotate ? rotate->getValue().toLower() : QString();
    if (rotation == QLatin1String("left") || rotation == QLatin1String("right")) {
        auto* rotated = new ORVARotatedLabel(parent);
        rotated->setRotation(
            rotation == QLatin1String("left") ? ORVARotatedLabel::BottomToTop : ORVARotatedLabel::TopToBottom);
        rotated->setText(text);
        _label = rotated;
    } else {
        _label = new ORVALabel(text, parent);
    }
    _frame = _label;
    _widget = _label;
    if (ORVATree* maxLength = constFindLocal(maxLengthTag)) {
        const QString widest(qMax(0, maxLength->intValue()) + 1, QLatin1Char('X'));
        _label->setMaximumWidth(_label->fontMetrics().horizontalAdvance(widest));
    }
    handleFrameTags();
}

void ORVALabelControl::setupTypicalTags()
{
    static const QString* const trimTag = ORVATree::constString("trim");
    static const QString* const imageTag = ORVATree::constString("image");
    static const QString* const formatTag = ORVATree::constString("textFormat");
    static const QString* const indentTag = ORVATree::constString("indent");
    static const QString* const titleFieldTag = ORVATree::constString("titleField");
    static const QString* const wrapTag = ORVATree::constString("textWrap");

    if (auto* label = qobject_cast<ORVALabel*>(_label)) {
        label->setTrimMode(ORVAEnumResolve::trimFlags(constFindLocal(trimTag), TrimNone));
    }
    if (ORVATree* image = constFindLocal(imageTag)) {
        _label->setPixmap(readPixmap(image));
    }
    const int format = ORVAEnumResolve::textFormat(constFindLocal(formatTag), Qt::AutoText);
    _label->setTextFormat(format == ORVAEnumResolve::LogText ? Qt::PlainText : Qt::TextFormat(format));
    if (ORVATree* indent = constFindLocal(indentTag)) {
        _label->setIndent(indent->scaledIntValue(_scaleFactor));
    }
    if (ORVATree* titleField = constFindLocal(titleFieldTag)) {
        _titleField = lookupField(titleField, "ORVAField");
        if (_titleField) {
            // The value may come from any file: it only has markup where the panel asks for it.
            if (_label->textFormat() == Qt::AutoText) {
                _label->setTextFormat(Qt::PlainText);
            }
            _observer.observe(_titleField, [this] { fieldChanged(); });
            fieldChanged();
        }
    }
    if (ORVATree* wrap = constFindLocal(wrapTag)) {
        const QString mode = wrap->getValue().toLower();
        if (mode == QLatin1String("singleline") || mode == QLatin1String("wordbreak")) {
            _label->setWordWrap(mode == QLatin1String("wordbreak"));
        }
    }
    setupAlignment();
}

void ORVALabelControl::setupAlignment()
{
    static const QString* const alignmentTag = ORVATree::constString("textAlignment");

    ORVATree* const tag = constFindLocal(alignmentTag);
    const auto found = textAlignments().constFind(tag ? tag->getValue().toLower() : QString());
    if (found == textAlignments().constEnd()) {
        return;
    }
    const Qt::Alignment replaced = Qt::AlignLeft | Qt::AlignRight | Qt::AlignHCenter | Qt::AlignJustify | Qt::AlignTop |
                                   Qt::AlignBottom | Qt::AlignVCenter;
    _label->setAlignment((_label->alignment() & ~replaced) | *found);
}

void ORVALabelControl::postLayoutCall()
{
    static const QString* const buddyTag = ORVATree::constString("buddy");

    if (ORVATree* buddy = constFindLocal(buddyTag)) {
        ORVAWidgetControl* const found = control(buddy->getValue());
        if (!found) {
            orvaSemanticError(buddy) << "buddy control not found";
        } else if (found->widget()) {
            _label->setBuddy(found->widget());
        }
    }
    // A text that is wider than the label may become breaks into lines. The window has to know before it gets its size.
    if (qMax(_label->minimumWidth(), _label->maximumWidth()) < _label->minimumSizeHint().width()) {
        _label->setWordWrap(true);
    }
    ORVAFrameControl::postLayoutCall();
}

int ORVALabelControl::labelIndent()
{
    return _label ? _label->indent() : 0;
}

void ORVALabelControl::setLabelIndent(int indent)
{
    if (_label) {
        _label->setIndent(indent);
    }
}

void ORVALabelControl::fieldChanged()
{
    if (_titleField) {
        setTitle(_titleField->stringValue());
    }
}

void ORVALabelControl::setTitle(const QString& title)
{
    if (auto* label = qobject_cast<ORVALabel*>(_label)) {
        label->setFullText(title);
    } else if (_label) {
        _label->setText(title);
    }
}

QString ORVALabelControl::title() const
{
    return _label ? _label->text() : QString();
}

void ORVALabelControl::setPixmapFile(const QString& filename)
{
    setPixmap(readPixmap(filename));
}

void ORVALabelControl::setPixmap(const QPixmap& pixmap)
{
    if (_label) {
        _label->setPixmap(pixmap);
    }
}

#include "moc_ORVALabelControl.cpp"
