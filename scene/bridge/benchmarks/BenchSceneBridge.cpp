#include "sceneBridge.h"

#include <Inventor/fields/SoMFVec3f.h>
#include <Inventor/nodes/SoNode.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <functional>
#include <limits>
#include <vector>

// The bridge's text access to fields beside the scene graph's own.

namespace {

/// Seconds of one call, the best of several rounds.
double secondsOf(int calls, const std::function<void()>& call)
{
    double best = std::numeric_limits<double>::max();
    for (int round = 0; round < 9; ++round) {
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < calls; ++i) {
            call();
        }
        const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - start;
        best = std::min(best, passed.count() / calls);
    }
    return best;
}

void compare(const char* name, int calls, const std::function<void()>& bridge, const std::function<void()>& own)
{
    const double ownSeconds = secondsOf(calls, own);
    const double bridgeSeconds = secondsOf(calls, bridge);
    printf(
        "%-42s bridge %10.3f us  Coin %10.3f us  ratio %.2f\n", name, bridgeSeconds * 1e6, ownSeconds * 1e6,
        bridgeSeconds / ownSeconds);
}

} // namespace

int main()
{
    InvInitInventor();
    void* cone = InvCreateNodeFromName("SoCone");
    InvNodeRef(cone);
    void* height = InvNodeGetField(cone, "height");
    auto* coinHeight = static_cast<SoField*>(height);
    // The size that the fields library tries first.
    std::vector<char> buffer(65536);

    compare(
        "read a float, 64 KB buffer", 20000, [&] { InvFieldGetValue(height, buffer.data(), int(buffer.size())); },
        [&] {
            SbString text;
            coinHeight->get(text);
        });
    compare(
        "read a float, 32 byte buffer", 20000, [&] { InvFieldGetValue(height, buffer.data(), 32); },
        [&] {
            SbString text;
            coinHeight->get(text);
        });
    compare("write a float", 20000, [&] { InvFieldSetValue(height, "0.5"); }, [&] { coinHeight->set("0.5"); });

    constexpr int numPoints = 1000000;
    void* vertices = InvCreateNodeFromName("SoVertexProperty");
    InvNodeRef(vertices);
    void* points = InvNodeGetField(vertices, "vertex");
    auto* coinPoints = static_cast<SoMFVec3f*>(static_cast<SoField*>(points));
    InvMFieldSetNum(points, numPoints);
    const void* values = coinPoints->getValues(0);
    compare(
        "another field of a million-point node", 20000,
        [&] { InvNodeSetFieldValue(vertices, "materialBinding", "PER_FACE"); },
        [&] { static_cast<SoNode*>(vertices)->getField("materialBinding")->set("PER_FACE"); });
    compare(
        "one of a million points", 20000, [&] { InvMFieldSetValue(points, 500000, "1 2 3"); },
        [&] { coinPoints->set1(500000, "1 2 3"); });
    printf("the points stayed in place: %s\n", coinPoints->getValues(0) == values ? "yes" : "NO");

    InvNodeUnref(vertices);
    InvNodeUnref(cone);
    return 0;
}
