#include "ORVAMultiLineInputDialog.h"

#include <QHBoxLayout>
#include <QPushButton>
#include <QTextEdit>

ORVAMultiLineInputDialog::ORVAMultiLineInputDialog(
    QWidget* parent, const QString& text, bool richText, bool withApply, bool withCancel)
    : QDialog(parent), _edit(new QTextEdit(this)), _richText(richText)
{
    _edit->setAcceptRichText(richText);
    setText(text);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(2, 2, 2, 2);
    layout->addWidget(_edit);

    auto* buttons = new QHBoxLayout;
    buttons->setContentsMargins(4, 4, 4, 4);
    buttons->addStretch();
    const auto addButton = [&](const QString& title) {
        auto* button = new QPushButton(title, this);
        buttons->addWidget(button);
        return button;
    };
    connect(addButton(tr("&Ok")), &QPushButton::clicked, this, &QDialog::accept);
    if (withApply) {
        connect(addButton(tr("&Apply")), &QPushButton::clicked, this, &ORVAMultiLineInputDialog::applyPressed);
    }
    if (withCancel) {
        connect(addButton(tr("&Cancel")), &QPushButton::clicked, this, &QDialog::reject);
    }
    layout->addLayout(buttons);
}

QString ORVAMultiLineInputDialog::text() const
{
    return _richText ? _edit->toHtml() : _edit->toPlainText();
}

void ORVAMultiLineInputDialog::setText(const QString& text)
{
    if (_richText) {
        _edit->setHtml(text);
    } else {
        _edit->setPlainText(text);
    }
}

QString ORVAMultiLineInputDialog::getMultiLineText(
    bool& cancelled, QWidget* parent, const QString& text, const QString& title, bool richText, bool withCancel)
{
    ORVAMultiLineInputDialog dialog(parent, text, richText, false, withCancel);
    dialog.setWindowTitle(title);
    dialog.resize(500, 500);
    cancelled = dialog.exec() != QDialog::Accepted;
    return cancelled ? QString() : dialog.text();
}

QString ORVAMultiLineInputDialog::getMultiLineText(
    QWidget* parent, const QString& text, const QString& title, bool richText, bool withCancel)
{
    bool cancelled = false;
    return getMultiLineText(cancelled, parent, text, title, richText, withCancel);
}

#include "moc_ORVAMultiLineInputDialog.cpp"
