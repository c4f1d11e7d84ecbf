#include "SoGlintScene.h"

#include "SoGlintChannelEditor.h"
#include "SoGlintLookUpTable.h"
#include "TestFolders.h"

#include <gtest/gtest.h>
#include <Inventor/actions/SoHandleEventAction.h>
#include <Inventor/events/SoLocation2Event.h>
#include <Inventor/events/SoMouseButtonEvent.h>

namespace {

class SoGlintTable : public testing::Test, public SoGlintScene
{
protected:
    using Key = SoKeyboardEvent;

    SoGlintTable() : SoGlintScene(400) {}

    /// From 0 to 1 across the window.
    void send(SoEvent& event, float x, float y)
    {
        event.setPosition({short(x * 1000), short(y * 1000)});
        SoHandleEventAction handle(SbViewportRegion(1000, 1000));
        handle.setEvent(&event);
        handle.apply(editor);
    }

    void button(int number, SoButtonEvent::State state, float x, float y)
    {
        SoMouseButtonEvent event;
        event.setButton(SoMouseButtonEvent::Button(number));
        event.setState(state);
        send(event, x, y);
    }

    void click(int number, float x, float y)
    {
        button(number, SoButtonEvent::DOWN, x, y);
        button(number, SoButtonEvent::UP, x, y);
    }

    void type(std::initializer_list<Key::Key> keys, float x, float y)
    {
        for (const Key::Key key : keys) {
            SoKeyboardEvent event;
            event.setKey(key);
            for (const auto state : {SoButtonEvent::DOWN, SoButtonEvent::UP}) {
                event.setState(state);
                send(event, x, y);
            }
        }
    }

    static float entry(SoGlintLookUpTable* node, int index, int channel)
    {
        return node->getLut(8)->getLutDataPtr()[4 * index + channel];
    }

    SoGlintLookUpTable* table = add<SoGlintLookUpTable>();
    SoGlintChannelEditor* editor = static_cast<SoGlintChannelEditor*>(table->outputChannelEditor.getValue());
};

} // namespace

TEST_F(SoGlintTable, RangeStaysInOrder)
{
    table->rangeMin = 100;
    EXPECT_FLOAT_EQ(table->rangeMin.getValue(), 0.99f);
    table->rangeMax = 300;
    EXPECT_EQ(table->rangeMin.getValue(), 100);
    EXPECT_EQ(table->widthMax.getValue(), 200);
    EXPECT_EQ(editor->upperRight.getValue(), SbVec2f(300, 1));

    table->rangeMax = 2e7f;
    table->rangeMin = 1e7f;
    table->rangeMax = 5;
    EXPECT_EQ(table->rangeMax.getValue(), 1e7f + 1);
    table->set("rangeMin 0 rangeMax 100 greyCenter 0.123456 enableNegWidth TRUE");
    EXPECT_NEAR(table->rangeStep.getValue(), 0.25, 1e-6);
    EXPECT_FLOAT_EQ(table->greyCenter.getValue(), 0.1235f);
    EXPECT_EQ(table->widthMin.getValue(), -100);
}

TEST_F(SoGlintTable, FirstImageGivesTheWindow)
{
    Phantom image;
    image.feed(table->inputImage);
    EXPECT_FALSE(table->inputImageValid.getValue());
    image.load(std::string(sourceFolder()) + "/modules/std/examples/HeadCT");
    EXPECT_NEAR(table->alphaCenter.getValue(), 35, 1e-3);
    EXPECT_EQ(table->rangeMin.getValue(), table->inputImage.getMinValue());

    image.fill(4, [](int x, int, int) { return x * 85; });
    EXPECT_NEAR(table->alphaCenter.getValue(), 35, 1e-3);
    table->setDefaultRamp.touch();
    EXPECT_NEAR(table->greyCenter.getValue(), 127.5, 1e-3);
    EXPECT_NEAR(table->greyWidth.getValue(), 255, 1e-3);
}

TEST_F(SoGlintTable, AWindowThatWasSetAheadOfTheImageStays)
{
    table->set("greyCenter 35 greyWidth 400");
    Phantom image;
    image.feed(table->inputImage);
    image.fill(4, [](int x, int, int) { return x * 85; });
    EXPECT_EQ(table->rangeMax.getValue(), 255);
    EXPECT_EQ(table->greyCenter.getValue(), 35);
    EXPECT_EQ(table->greyWidth.getValue(), 400);
    EXPECT_EQ(table->alphaCenter.getValue(), 127.5f);
    table->setDefaultRamp.touch();
    EXPECT_EQ(table->greyWidth.getValue(), 255);
}

TEST_F(SoGlintTable, SharesThatWereSetAheadOfTheImageGiveWayToItsWindow)
{
    // Also when grey has that window already.
    table->set("greyCenter 127.5 greyWidth 255 alphaCenter 0.4 alphaWidth 0.3");
    Phantom image;
    image.feed(table->inputImage);
    image.fill(4, [](int x, int, int) { return x * 85; });
    EXPECT_EQ(table->alphaCenter.getValue(), 127.5f);
    EXPECT_EQ(table->alphaWidth.getValue(), 255);
}

TEST_F(SoGlintTable, AVoxelGetsTheEntryAtItsValue)
{
    auto* const function = static_cast<kx::LUTFunction*>(static_cast<kx::Base*>(table->outputLUT.getValue()));
    const auto greyAt = [&](double value, double lowest, double highest) {
        kx::LUTData<uint8_t> data(1);
        data.init(kx::LUTDataBase::RGBA, 0, 255, 0, 0, 0, 0, 255);
        EXPECT_TRUE(function->renderRescaled(data, lowest, highest));
        return data.getData()[4 * std::lround((value - lowest) / (highest - lowest) * 255)];
    };
    EXPECT_NEAR(greyAt(1250, 1000, 2000), 64, 1); // of the range itself
    table->set("rangeMin -1000 rangeMax 3000 greyCenter 100 greyWidth 400");
    for (const float first : {-1000, -200, 50}) {
        table->rangeMin = first;
        for (const auto& [lowest, highest] : {std::pair(-1000, 3000), {0, 255}, {-5000, 5000}}) {
            EXPECT_NEAR(greyAt(200, lowest, highest), 191, 14) << first << ' ' << lowest;
        }
        EXPECT_EQ(greyAt(5000, -5000, 5000), 255);
    }
    // The ramp doesn't end with the range.
    table->set("rangeMin 0 rangeMax 200");
    EXPECT_EQ(greyAt(-1000, -1000, 3000), 0);
    EXPECT_EQ(greyAt(3000, -1000, 3000), 255);
}

TEST_F(SoGlintTable, KernelGetsEveryEntryUpToTheLast)
{
    auto* const function = static_cast<kx::LUTFunction*>(static_cast<kx::Base*>(table->outputLUT.getValue()));
    const unsigned id = function->getId();
    table->set("useTraceColors TRUE trColF 0 1 0 trColFAlpha 1");
    EXPECT_NE(function->getId(), id);
    for (const int last : {1, 49, 255, 1000, 4095, 100000}) {
        kx::LUTData<uint16_t> data(3);
        data.init(kx::LUTDataBase::RGBA, 0, last, 0, 0, 0, 0, 65535);
        ASSERT_TRUE(function->render(data));
        const uint16_t* end = data.getData() + 4 * last;
        EXPECT_EQ(std::vector(end, end + 4), (std::vector<uint16_t>{0, 65535, 0, 65535})) << last;
        EXPECT_EQ(data.getData()[0], 0);
    }

    const gnLookUpCore* modified = table->getModifiableLut(10);
    EXPECT_FALSE(table->getLut(8));
    EXPECT_EQ(table->getAutoLut(8), modified);
    table->resetModifiableLuts();
    EXPECT_EQ(table->getAutoLut(8)->getNumElems(), 256u);
}

TEST_F(SoGlintTable, CurvesAreEditedStoredAndRestored)
{
    click(2, 0.555f, 0.3f);
    EXPECT_EQ(editor->getSelectorLists()[0].getNumSelectors(), 2);
    table->useEditor = TRUE;
    click(1, 0.04f, 0.88f); // red
    click(2, 0.555f, 0.3f);
    button(1, SoButtonEvent::DOWN, 0.555f, 0.3f);
    for (const float y : {0.5f, 0.7f, 0.9f}) {
        SoLocation2Event move;
        send(move, 0.555f, y);
        EXPECT_NEAR(entry(table, 128, 0), (y - 0.15) / 0.825, 0.01);
    }
    button(1, SoButtonEvent::UP, 0.555f, 0.9f);
    table->selectorY = 0.25f;
    EXPECT_NEAR(entry(table, 128, 0), 0.25, 0.01);
    click(1, 0.11f, 0.73f); // to blue
    type({Key::D}, 0.555f, 0.356f);
    type({Key::D}, 0.151f, 0.151f);
    EXPECT_NEAR(entry(table, 128, 0), 0.5, 0.01);
    EXPECT_NEAR(entry(table, 128, 2), 0.25, 0.01);

    click(1, 0.06f, 0.01f); // a second table
    EXPECT_NEAR(entry(table, 128, 2), 0.5, 0.01);
    type({Key::END, Key::LEFT_ARROW, Key::BACKSPACE, Key::LEFT_SHIFT, Key::A, Key::PERIOD}, 0.06f, 0.04f);
    // Shift goes up before the letter.
    Key key;
    key.setKey(Key::C);
    key.setState(SoButtonEvent::DOWN);
    key.setShiftDown(TRUE);
    send(key, 0.06f, 0.04f);
    key.setState(SoButtonEvent::UP);
    key.setShiftDown(FALSE);
    send(key, 0.06f, 0.04f);
    const SbString renamed = table->_channelEditorState.getValue();
    click(1, 0.06f, 0.08f);

    auto* const twin = add<SoGlintLookUpTable>("useEditor TRUE");
    auto* const twinEditor = static_cast<SoGlintChannelEditor*>(twin->outputChannelEditor.getValue());
    twin->_channelEditorState = renamed;
    EXPECT_STREQ(twinEditor->_lutNames[1].getString(), "Lua.C1");
    twin->_channelEditorState = table->_channelEditorState.getValue();
    EXPECT_NEAR(entry(twin, 128, 2), 0.25, 0.01);

    for (const char* damaged :
         {"}{", "_numLuts 3", "_currentLut -1", "_channelSizes2 9", "_currentChannels 6", "fields [ SFFloat x ] x 1"}) {
        twin->_channelEditorState = damaged;
        EXPECT_NEAR(entry(twin, 128, 2), 0.25, 0.01) << damaged;
        EXPECT_EQ(twinEditor->_numLuts.getValue(), 2) << damaged;
    }
    twin->_channelEditorState = "";
    EXPECT_NEAR(entry(twin, 128, 2), 0.5, 0.01);
    EXPECT_EQ(twinEditor->_numLuts.getValue(), 1);
}

TEST_F(SoGlintTable, ColourBarShowsTheTable)
{
    table->useEditor = TRUE;
    root->addChild(editor);
    click(1, 0.04f, 0.88f); // red
    click(1, 0.03f, 0.65f); // to zero
    const GlintImage image = draw();
    image.keep("editor");
    const GlintPixel end = image.at(382, 24);
    EXPECT_LT(end.r, 5);
    EXPECT_GT(end.g, 245);

    // The numbers of the x axis stand on the white bar above it.
    int ink = 0;
    for (int x = 70; x < 370; ++x) {
        ink += image.at(x, 44).r < 50;
    }
    EXPECT_GT(ink, 5);
}
