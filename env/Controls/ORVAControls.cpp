#include "ORVAControls.h"

#include "ORVAAccelControl.h"
#include "ORVABoxControl.h"
#include "ORVACustomControl.h"
#include "ORVADynamicFrameControl.h"
#include "ORVAEmptyControl.h"
#include "ORVAFreeFloatControl.h"
#include "ORVAGridControl.h"
#include "ORVAHBoxControl.h"
#include "ORVAPanelControl.h"
#include "ORVAScrollViewControl.h"
#include "ORVASeparatorControl.h"
#include "ORVASplitterControl.h"
#include "ORVATabViewControl.h"
#include "ORVAWidgetControlFactory.h"

namespace {

template <class Control>
void add(const char* tag)
{
    ORVAWidgetControlFactory::addWidgetControlCreator(
        QString::fromLatin1(tag), new ORVAWidgetControlCreator<Control>);
}

} // namespace

void ORVAControls::init()
{
    add<ORVAVBoxControl>("TabViewItem");
    add<ORVAVBoxControl>("Category");
    add<ORVAVBoxControl>("Vertical");
    add<ORVAHBoxControl>("Horizontal");
    add<ORVASplitterControl>("Splitter");
    add<ORVAGridControl>("Grid");
    add<ORVATableControl>("Table");
    add<ORVATabViewControl>("TabView");
    add<ORVABoxControl>("Box");
    add<ORVAEmptyControl>("Empty");
    add<ORVASeparatorControl>("Separator");
    add<ORVAScrollViewControl>("ScrollView");
    add<ORVAPanelControl>("Panel");
    add<ORVADynamicFrameControl>("DynamicFrame");
    add<ORVAFreeFloatControl>("FreeFloat");
    add<ORVACustomControl>("CustomWidget");
    add<ORVAAccelControl>("Accel");
}
