#include "kxLUTFunction.h"
#include "SoKXLUT.h"
#include "SoKXLUTElement.h"
#include "SoToolbox.h"

#include <gtest/gtest.h>
#include <Inventor/actions/SoCallbackAction.h>
#include <Inventor/actions/SoRayPickAction.h>
#include <Inventor/nodes/SoCallback.h>
#include <Inventor/nodes/SoSeparator.h>

TEST(SoKXLUT, ReachesTheNodesAfterItWithinItsSeparator)
{
    SoToolbox::init();
    SoToolbox::init();
    using Tables = std::vector<kx::LUTFunction*>;
    Tables seen;
    auto* const look = new SoCallback;
    look->setCallback(
        [](void* tables, SoAction* action) {
            static_cast<Tables*>(tables)->push_back(SoKXLUTElement::getLut(action->getState()));
        },
        &seen);
    const auto nodeOf = [](kx::Base* object) {
        auto* const node = new SoKXLUT;
        node->inLUT.setValue(object);
        return node;
    };
    kx::LUTFRampPair outer, inner;
    struct : kx::Base
    {
    } noTable;
    auto* const group = new SoSeparator;
    group->addChild(nodeOf(&inner));
    group->addChild(look);
    auto* const root = new SoSeparator;
    root->ref();
    for (SoNode* node :
         std::initializer_list<SoNode*>{look, nodeOf(&outer), group, nodeOf(nullptr), nodeOf(&noTable), look}) {
        root->addChild(node);
    }

    SoCallbackAction().apply(root);
    SoRayPickAction pick(SbViewportRegion(10, 10));
    pick.setRay({0, 0, 1}, {0, 0, -1});
    pick.apply(root);
    EXPECT_EQ(seen, (Tables{nullptr, &inner, &outer, nullptr, &inner, &outer}));
    root->unref();
}
