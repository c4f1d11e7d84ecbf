#pragma once

#include <functional>
#include <optional>
#include <QString>
#include <QStringList>
#include <vector>

class ORVATree;

/// A page with placeholders, split once and filled many times: $(NAME) and $(NAME)[STYLE] for values, @(NAME)[STYLE]
/// for lists. What is filled in is not searched for placeholders again.
class ORVAHTMLTemplate
{
public:
    struct Placeholder
    {
        QString name;    ///< "$(AUTHOR)"
        QString style;   ///< "links" for "[links]"
        QString pattern; ///< The style's text, with "%0", "%1" for the items of the value.

        /// The items in the places that the pattern has for them.
        QString styled(const QStringList& items) const;
    };

    ORVAHTMLTemplate() = default;
    /// Broken placeholders and unknown styles are told to the callback.
    ORVAHTMLTemplate(const QString& text, const ORVATree* styles, const std::function<void(const QString&)>& warn);

    bool contains(const QString& name) const;

    /// The callback gives the text for a placeholder, or nothing to leave it as it stands.
    template <class Fill> QString fill(Fill text) const
    {
        QString result;
        for (const Piece& piece : _pieces) {
            const std::optional<QString> filled = piece.placeholder ? text(*piece.placeholder) : std::nullopt;
            result += filled ? *filled : piece.text;
        }
        return result;
    }

private:
    struct Piece
    {
        QString text;
        std::optional<Placeholder> placeholder;
    };

    std::vector<Piece> _pieces;
};
