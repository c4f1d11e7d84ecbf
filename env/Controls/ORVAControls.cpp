/*
 * Links the tags of panel descriptions to the classes that implement them. init() goes through the
 * tags one by one, and add() turns each into a creator object that it hands to the widget control
 * factory under that name. A separate call gives the script wrapper factory a wrapper creator for
 * list view items, stored under a class name instead of a tag. Nothing is kept here: both tables
 * live in the factories, so the factories must be ready before init() runs.
 */
#include "ORVAControls.h"

#include "ORVAAccelControl.h"
#include "ORVAActiveXControl.h"
#include "ORVABoxControl.h"
#include "ORVAButtonBarControl.h"
#include "ORVAButtonControl.h"
#include "ORVACheckBoxControl.h"
#include "ORVAColorEditControl.h"
#include "ORVAComboBoxControl.h"
#include "ORVACustomControl.h"
#include "ORVADicomBrowserControl.h"
#include "ORVADynamicFrameControl.h"
#include "ORVAEmptyControl.h"
#include "ORVAEventFilterControl.h"
#include "ORVAFieldControl.h"
#include "ORVAFieldListenerControl.h"
#include "ORVAFreeFloatControl.h"
#include "ORVAGridControl.h"
#include "ORVAHBoxControl.h"
#include "ORVAHyperTextControl.h"
#include "ORVAIconViewControl.h"
#include "ORVAImageControl.h"
#include "ORVAIntervalSliderControl.h"
#include "ORVAInventorMaterialEditorControl.h"
#include "ORVAInventorViewerControl.h"
#include "ORVALabelControl.h"
#include "ORVALineEditControl.h"
#include "ORVAListBoxControl.h"
#include "ORVAListViewControl.h"
#include "ORVALogControl.h"
#include "ORVAMenuBarControl.h"
#include "ORVAMoviePlayerControl.h"
#include "ORVANetworkViewControl.h"
#include "ORVANumberControl.h"
#include "ORVAPanelControl.h"
#include "ORVAPopupMenuControl.h"
#include "ORVAProgressBarControl.h"
#include "ORVAScreenshotGalleryControl.h"
#include "ORVAScriptListViewItemWrapper.h"
#include "ORVAScriptWrapperFactory.h"
#include "ORVAScrollViewControl.h"
#include "ORVASeparatorControl.h"
#include "ORVASliderControl.h"
#include "ORVASplitterControl.h"
#include "ORVATabViewControl.h"
#include "ORVATextViewControl.h"
#include "ORVAThumbWheelControl.h"
#include "ORVAToolButtonControl.h"
#include "ORVAVectorControl.h"
#include "ORVAWidgetControlFactory.h"

namespace {

// The caller names the class, as it can't be deduced from the text: add<ORVABoxControl>("Box")
// makes a creator for ORVABoxControl. A new control needs its header above and one such line in
// init().
template <class Control> void add(const char* tag)
{
    // The new creator is handed over to the factory; add() keeps no pointer to it.
    ORVAWidgetControlFactory::addWidgetControlCreator(QString::fromLatin1(tag), new ORVAWidgetControlCreator<Control>);
}

} // namespace

void ORVAControls::init()
{
    add<ORVAEventFilterControl>("EventFilter");
    add<ORVAFieldListenerControl>("FieldListener");
    add<ORVAButtonControl>("Button");
    add<ORVAColorEditControl>("ColorEdit");
    add<ORVAToolButtonControl>("ToolButton");
    // This tag and the two below share one class, so the class alone doesn't tell which tag made a
    // control.
    add<ORVAVBoxControl>("TabViewItem");
    add<ORVAVBoxControl>("Category");
    add<ORVAVBoxControl>("Vertical");
    add<ORVAHBoxControl>("Horizontal");
    add<ORVASplitterControl>("Splitter");
    add<ORVAGridControl>("Grid");
    // No header above bears this class's name; it comes in with one of the others.
    add<ORVATableControl>("Table");
    add<ORVATabViewControl>("TabView");
    add<ORVABoxControl>("Box");
    add<ORVACheckBoxControl>("CheckBox");
    add<ORVALabelControl>("Label");
    add<ORVAImageControl>("Image");
    add<ORVAInventorViewerControl>("Viewer");
    add<ORVAInventorMaterialEditorControl>("MaterialEditor");
    add<ORVALineEditControl>("LineEdit");
    add<ORVATextViewControl>("TextView");
    add<ORVANumberControl>("NumberEdit");
    add<ORVAComboBoxControl>("ComboBox");
    add<ORVAListBoxControl>("ListBox");
    add<ORVAListViewControl>("ListView");
    add<ORVAPathBrowserControl>("PathBrowser");
    add<ORVADicomBrowserControl>("DicomBrowser");
    add<ORVADicomBrowserTableControl>("DicomBrowserTable");
    add<ORVASliderControl>("Slider");
    add<ORVAProgressBarControl>("ProgressBar");
    add<ORVAEmptyControl>("Empty");
    add<ORVASeparatorControl>("Separator");
    add<ORVAScrollViewControl>("ScrollView");
    add<ORVAVectorControl>("VectorEdit");
    add<ORVAButtonBarControl>("ButtonBar");
    add<ORVAFieldControl>("Field");
    add<ORVAPanelControl>("Panel");
    add<ORVADynamicFrameControl>("DynamicFrame");
    add<ORVAFreeFloatControl>("FreeFloat");
    add<ORVAHyperTextControl>("HyperText");
    add<ORVAHyperLabelControl>("HyperLabel");
    add<ORVAScreenshotGalleryControl>("ScreenshotGallery");
    add<ORVAMoviePlayerControl>("MoviePlayer");
    add<ORVAMenuBarControl>("MenuBar");
    // Tag and class name may differ, and panels only know the tag, so renaming it would break
    // them.
    add<ORVACustomControl>("CustomWidget");
    add<ORVAIconViewControl>("IconView");
    add<ORVAThumbWheelControl>("ThumbWheel");
    add<ORVAIntervalSliderControl>("IntervalSlider");
    add<ORVAAccelControl>("Accel");
    add<ORVALogControl>("Log");
    add<ORVANetworkViewControl>("NetworkView");
    add<ORVAPopupMenuControl>("PopupMenu");
    add<ORVAActiveXControl>("ActiveXControl");

    using ItemWrapper = ORVAScriptListViewItemWrapper;
    // The key is the string itemClass of the wrapper itself, so name and wrapper can't drift
    // apart.
    ORVAScriptWrapperFactory::self()->addWrapper(
        QLatin1String(ItemWrapper::itemClass), new ORVAScriptWrapperCreator<ItemWrapper>);
}
