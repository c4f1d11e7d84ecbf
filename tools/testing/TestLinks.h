#pragma once

// Checks of the links in HTML files.

#include <QFile>
#include <QRegularExpression>
#include <QSet>
#include <QUrl>

/// Empty when there is no such file.
inline QString pageText(const QString& file)
{
    QFile reader(file);
    return reader.open(QIODevice::ReadOnly) ? QString::fromUtf8(reader.readAll()) : QString();
}

/// The file is there, and has the anchor exactly once.
inline bool isAlive(const QUrl& address)
{
    const QString anchor = address.fragment(QUrl::FullyDecoded);
    return QFile::exists(address.toLocalFile()) &&
           (anchor.isEmpty() || pageText(address.toLocalFile()).count("id=\"" + anchor + '"') == 1);
}

/// Visits all local pages that can be reached from the file, and notes them.
inline QStringList deadLinks(const QString& file, QSet<QString>& visited)
{
    static const QRegularExpression link("(?:href|src)=\"([^\"]*)\"");
    visited.insert(file);
    QSet<QString> links;
    for (auto found = link.globalMatch(pageText(file)); found.hasNext();) {
        links += found.next().captured(1);
    }
    QStringList dead;
    for (const QString& text : links) {
        const QUrl target = QUrl::fromLocalFile(file).resolved(QUrl(text));
        if (!target.isLocalFile()) {
            continue;
        }
        if (text.isEmpty() || !isAlive(target)) {
            dead += file + " -> " + text;
        } else if (target.path().endsWith(".html") && !visited.contains(target.toLocalFile())) {
            dead += deadLinks(target.toLocalFile(), visited);
        }
    }
    return dead;
}
