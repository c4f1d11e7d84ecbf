#pragma once

#include <QApplication>
#include <QEventLoop>
#include <QProcess>
#include <QTimer>
#include <QWidget>

#include <deque>
#include <functional>

/// Moves the X server's own mouse and presses its keys, through xdotool.
///
/// The steps are collected and then played from a timer, so they go on while a menu, a dialog or a drag has an event
/// loop of its own.
class RealUser
{
public:
    RealUser& moveTo(const QWidget* widget, const QPoint& position)
    {
        return then([=] {
            const QPoint pixel = widget->mapToGlobal(position) * widget->devicePixelRatioF();
            return xdotool({"mousemove", QString::number(pixel.x()), QString::number(pixel.y())});
        });
    }
    RealUser& click(const QWidget* widget, const QPoint& position, int button = 1)
    {
        return moveTo(widget, position)
            .command({"mousedown", QString::number(button), "mouseup", QString::number(button)});
    }
    RealUser& click(const QWidget* widget) { return click(widget, widget->rect().center()); }
    RealUser& press() { return command({"mousedown", "1"}); }
    RealUser& release() { return command({"mouseup", "1"}); }
    RealUser& drag(const QWidget* widget, const QPoint& from, const QPoint& to)
    {
        return moveTo(widget, from).press().moveTo(widget, (from + to) / 2).moveTo(widget, to).release();
    }
    /// In xdotool's words, like "ctrl+f".
    RealUser& key(const QString& name) { return command({"key", name}); }
    RealUser& type(const QString& text) { return command({"type", text}); }
    RealUser& command(const QStringList& arguments)
    {
        return then([=] { return xdotool(arguments); });
    }
    /// The step is tried until it returns true.
    RealUser& then(std::function<bool()> step)
    {
        _steps.push_back(std::move(step));
        return *this;
    }

    /// False when a step did not succeed for ten seconds.
    bool play()
    {
        constexpr int pause = 20;
        constexpr int tries = 10'000 / pause;
        int triesLeft = tries;
        bool isStuck = false;
        QEventLoop loop;
        QTimer timer;
        QObject::connect(&timer, &QTimer::timeout, [&] {
            if (_steps.empty()) {
                loop.quit();
            } else if (_steps.front()()) {
                _steps.pop_front();
                triesLeft = tries;
            } else if (--triesLeft == 0) {
                isStuck = true;
                _steps.clear();
                // Ends the loops of whatever is open.
                xdotool({"mouseup", "1", "key", "Escape"});
            }
            timer.start(pause);
        });
        timer.start(pause);
        loop.exec();
        return !isStuck;
    }

private:
    static bool xdotool(const QStringList& arguments) { return QProcess::execute("xdotool", arguments) == 0; }

    std::deque<std::function<bool()>> _steps;
};
