/*
 * Measures how long fields take to notify, load, read and write, and prints each time beside that
 * of a plainer way to do similar work. Each benchmark passes lambdas to secondsOf(), which repeats
 * them and keeps the fastest round. Results flow into the global counter heard, which decides the
 * exit code. The kernel, the scene graph and the field factory have to be initialised first, which
 * main() does before it runs the benchmarks in turn.
 */
#include "KXHandles.h"
#include "ORVADoubleField.h"
#include "ORVAFieldFactory.h"
#include "ORVAFloatField.h"
#include "ORVAStringField.h"

#include "kxCAPI.h"
#include "sceneBridge.h"

#include <QCoreApplication>
#include <QVariant>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <functional>
#include <limits>
#include <memory>
#include <vector>

// Fields beside Qt's own signals and properties.

namespace {

/// Seconds of one call, the best of several rounds.
double secondsOf(int calls, const std::function<void(int calls)>& run)
{
    double best = std::numeric_limits<double>::max();
    for (int round = 0; round < 15; ++round) {
        const auto start = std::chrono::steady_clock::now();
        run(calls);
        const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - start;
        // The minimum is the round least disturbed by other work on the machine. Dividing by calls
        // makes rounds of different lengths comparable.
        best = std::min(best, passed.count() / calls);
    }
    return best;
}

void compare(const char* what, const char* reference, double seconds, double referenceSeconds)
{
    // Times come in seconds and are printed in nanoseconds. A ratio above 1 means that the field
    // is slower: 50 ns against 25 ns prints 2.00.
    std::printf(
        "%-44s %10.1f ns   %-34s %10.1f ns   ratio %.2f\n", what, seconds * 1e9, reference, referenceSeconds * 1e9,
        seconds / referenceSeconds);
}

// Gathers results of the measured work, so that it has a visible use; main() returns 1 if this is
// still 0 at the end.
long long heard = 0;

/// Hears of changes in both ways.
class Listener : public QObject
{
public:
    static void fieldChanged(void* user, ORVAField*) { ++static_cast<Listener*>(user)->calls; }
    void changed(ORVAField*) { ++calls; }

    long long calls = 0;
};

void benchNotification(int count)
{
    // Declared before both fields and so destroyed after them: the fields hold bare pointers to
    // the listeners as observers.
    std::vector<std::unique_ptr<Listener>> listeners;
    for (int i = 0; i < count; ++i) {
        listeners.push_back(std::make_unique<Listener>());
    }

    ORVADoubleField field(nullptr);
    for (const auto& listener : listeners) {
        field.addObserver(listener.get(), Listener::fieldChanged);
    }
    // Fewer calls for more observers keep a round at 200,000 notifications: 200,000 calls for 1
    // observer, 2,000 for 100.
    const double own = secondsOf(200000 / count, [&](int calls) {
        for (int i = 0; i < calls; ++i) {
            // Successive values differ, also between rounds, where calls - 1 is followed by 0.
            field.setValue(i);
        }
    });

    ORVADoubleField emitter(nullptr);
    for (const auto& listener : listeners) {
        QObject::connect(&emitter, &ORVAField::stateChanged, listener.get(), &Listener::changed, Qt::DirectConnection);
    }
    const double qt = secondsOf(200000 / count, [&](int calls) {
        for (int i = 0; i < calls; ++i) {
            // Only the signal is emitted and no value is set, so this side times delivery alone.
            emit emitter.stateChanged(&emitter);
        }
    });
    for (const auto& listener : listeners) {
        heard += listener->calls;
    }
    char what[64];
    std::snprintf(what, sizeof what, "one change, %d observers", count);
    compare(what, "Qt signal, direct connections", own, qt);
}

void benchLoading()
{
    constexpr int count = 10000;
    const char* const types[] = {"int", "float", "string", "vec3f", "bool"};
    const double own = secondsOf(1, [&](int) {
        // Lives inside the measured call, so that the deletion of its children is timed too.
        QObject module;
        ORVAField* previous = nullptr;
        for (int i = 0; i < count; ++i) {
            ORVAField* const field = ORVAFieldFactory::getCreator(types[i % 5])->newField(&module);
            field->setObjectName(QStringLiteral("field") + QString::number(i));
            field->setStringValue(QStringLiteral("1.5"));
            if (previous) {
                field->connectFrom(previous);
            }
            // Every tenth field ends a chain: 0 to 9 are linked by nine connections and 10 starts
            // anew, which makes 1,000 chains and 9,000 connections.
            previous = i % 10 == 9 ? nullptr : field;
        }
    });
    const double qt = secondsOf(1, [&](int) {
        QObject module;
        QObject* previous = nullptr;
        for (int i = 0; i < count; ++i) {
            QObject* const object = new QObject(&module);
            object->setObjectName(QStringLiteral("field") + QString::number(i));
            object->setProperty("value", QStringLiteral("1.5"));
            if (previous) {
                // Both objects already have their final names, so this connection is made but does
                // not fire.
                QObject::connect(previous, &QObject::objectNameChanged, object, &QObject::setObjectName);
            }
            previous = i % 10 == 9 ? nullptr : object;
        }
    });
    std::printf(
        "10,000 fields created, set, connected, deleted: %.1f ms; QObjects with a property and a connection: %.1f ms; "
        "ratio %.2f\n",
        own * 1e3, qt * 1e3, own / qt);
}

void benchSceneReads()
{
    void* const cone = InvCreateNodeFromName("Cone");
    // The reference keeps the node alive while its field is measured through the pointer below.
    InvNodeRef(cone);
    void* const height = InvNodeGetField(cone, "height");
    ORVAFloatField field(nullptr);
    field.setInventorField(static_cast<SoField*>(height));
    double sum = 0;
    const double own = secondsOf(100000, [&](int calls) {
        for (int i = 0; i < calls; ++i) {
            sum += field.value();
        }
    });
    const double text = secondsOf(20000, [&](int calls) {
        char buffer[64];
        for (int i = 0; i < calls; ++i) {
            // The sum takes the call's return value, not the number written to the buffer.
            sum += InvFieldGetValue(height, buffer, sizeof buffer);
        }
    });
    compare("read of a wrapped scene float", "its text alone", own, text);
    const double direct = secondsOf(100000, [&](int calls) {
        for (int i = 0; i < calls; ++i) {
            sum += InvSFFloatFieldGetValue(height);
        }
    });
    compare("read of a wrapped scene float", "the bridge's typed read", own, direct);

    const double write = secondsOf(20000, [&](int calls) {
        for (int i = 0; i < calls; ++i) {
            field.setValue(i + 0.5);
        }
    });
    const double coinWrite = secondsOf(20000, [&](int calls) {
        for (int i = 0; i < calls; ++i) {
            // The reference sets one constant text, while the loop above sets a new number in each
            // call of a round.
            InvFieldSetValue(height, "0.5");
        }
    });
    // Using sum here keeps the reads from being dropped as unused; it adds 1 at most.
    heard += sum > 0;
    compare("set of a wrapped scene float", "setting its text", write, coinWrite);
    InvNodeUnref(cone);
}

void benchKernelReads()
{
    const KXModuleHandle module("TestFields");
    // The kernel field gets a positive number before it is wrapped, so the sum of the reads can
    // exceed 0.
    module.set("double", "0.25");
    ORVADoubleField field(nullptr);
    field.setKXField(module.field("double"));
    double sum = 0;
    const double own = secondsOf(100000, [&](int calls) {
        for (int i = 0; i < calls; ++i) {
            sum += field.value();
        }
    });
    const double text = secondsOf(20000, [&](int calls) {
        char buffer[64];
        for (int i = 0; i < calls; ++i) {
            sum += KXFieldGetValue(field.KXField(), buffer, sizeof buffer);
        }
    });
    heard += sum > 0;
    compare("read of a wrapped kernel double", "its text alone", own, text);
}

void benchManyPoints()
{
    constexpr int count = 1000000;
    void* const node = InvCreateNodeFromName("Coordinate3");
    InvNodeRef(node);
    void* const points = InvNodeGetField(node, "point");
    // Sized once beforehand, so that change() overwrites existing points and never grows the
    // field.
    InvMFieldSetNum(points, count);
    const auto change = [&] {
        void* const vectors = InvMFVec3fStartEditing(points);
        for (int i = 0; i < count; ++i) {
            const float point[] = {i * 0.1f, i * 0.2f, 1.0f};
            InvSbVec3fSetValue(vectors, i, point);
        }
        InvMFVec3fFinishEditing(points);
        // Runs the delayed sensors now, so that the work they do for observers falls into the
        // measured time.
        InvSensorManagerProcessDelayQueue(0);
    };
    // Has to be measured before a field wraps the points, or the figure would include the
    // observer.
    const double alone = secondsOf(1, [&](int) { change(); });
    ORVAStringField field(nullptr);
    field.setInventorField(static_cast<SoField*>(points));
    field.addObserver(&field, [](void*, ORVAField*) { ++heard; });
    const double observed = secondsOf(1, [&](int) { change(); });
    ORVAStringField copy(nullptr);
    // Connected only after the observer was measured, so that the copying as text does not count
    // there.
    copy.connectFrom(&field);
    const auto start = std::chrono::steady_clock::now();
    // Timed once, not as the best of several rounds like the two figures before.
    change();
    const std::chrono::duration<double> copied = std::chrono::steady_clock::now() - start;
    std::printf(
        "one change of 1,000,000 points: %.0f ms in the scene graph alone, %.0f ms with an observer, %.0f ms copied as "
        "%.0f MB of text\n",
        alone * 1e3, observed * 1e3, copied.count() * 1e3, copy.value().size() / 1e6);
    InvNodeUnref(node);
}

} // namespace

// Initialises the libraries, then the factory, and only then creates fields. The exit code is 0 if
// the benchmarks produced any result and 1 otherwise.
int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    KXInit(1, 8, 23);
    InvInitInventor();
    ORVAFieldFactory::init();
    for (const int observers : {1, 10, 100}) {
        benchNotification(observers);
    }
    benchLoading();
    benchSceneReads();
    benchKernelReads();
    benchManyPoints();
    return heard == 0;
}
