/*
 * Holds a list of callbacks with message ranges beside the application object and filters native
 * events itself; hook() is static and takes the application as a plain pointer.
 */
#pragma once

#include "ORVAIDEExport.h"

#include <QAbstractNativeEventFilter>
#include <QApplication>
#include <QVector>

/// The toolkit's application object; kernel-side libraries see native events through it.
class ORVAIDE_EXPORT ORVAQApplication : public QApplication, private QAbstractNativeEventFilter
{
    Q_OBJECT
public:
    ORVAQApplication(int& argc, char** argv);
    ~ORVAQApplication() override;

private:
    struct EventFilter
    {
        void* callback;
        void* userData;
        // With lastMessage this bounds the messages that the entry is for.
        int firstMessage;
        int lastMessage;
    };
    static void hook(void* application, int mode, void* callback, void* userData, int firstMessage, int lastMessage);
    bool nativeEventFilter(const QByteArray& eventType, void* message, long* result) override;

    QVector<EventFilter> _eventFilters;
};
