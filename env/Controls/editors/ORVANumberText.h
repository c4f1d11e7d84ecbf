#pragma once

#include <QValidator>

class ORVANumberField;
class ORVATree;

/// The printf format in the node, which may be null. Empty, after a message, when it does not hold exactly one
/// conversion for such numbers.
QString orvaNumberFormat(ORVATree* tag, bool integral);

/// With all digits that somebody may have typed. Those of a computed number would say nothing: it gets six.
QString orvaNumberText(double number);
/// The same of a field's value, unless there is a format.
QString orvaNumberText(ORVANumberField& field, const QString& format);

/// Takes numbers with a decimal point or comma, whatever the locale, also between the texts that the format puts around
/// them.
class ORVANumberValidator : public QValidator
{
    Q_OBJECT
public:
    ORVANumberValidator(bool integral, const QString& format, QObject* parent);

    State validate(QString& input, int& position) const override;
    /// False, without touching the number, when the text holds none, a broken one for a whole one, or one that is too
    /// large.
    bool read(const QString& text, double* number) const;
    /// Whether the text says the number, as far as a Float field can hold it.
    bool says(const QString& text, double number) const;
    /// Tells the user, beside the edit, why his text went.
    void explainRefusal(QWidget* edit, const QString& text) const;

private:
    /// Without the texts around it.
    QString numberIn(const QString& text) const;
    bool isInRange(double number) const;

    bool _integral;
    QString _prefix;
    QString _suffix;
};
