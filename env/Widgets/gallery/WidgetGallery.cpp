/*
 * Builds a window with six pages of sample widgets and tells in a line below them what the user
 * has just done. Each page method makes its widgets without a parent and hands them to row or
 * column, whose holder takes them over; adding the page to _pages then gives the whole tree an
 * owner. The handlers of the widgets' signals report through tell, and lastTold returns the latest
 * report. Both _pages and _told have to exist before the pages are built, as workspacePage already
 * connects to the label.
 */
#include "WidgetGallery.h"

#include "ORVAAccessibleSizeHint.h"
#include "ORVAActiveLabel.h"
#include "ORVAAviFile.h"
#include "ORVABackgroundImageHandler.h"
#include "ORVAColorEditButton.h"
#include "ORVADiagnosisConsole.h"
#include "ORVAImageView.h"
#include "ORVAIncrementalFindTool.h"
#include "ORVAIntervalSlider.h"
#include "ORVALineEdit.h"
#include "ORVAListViewItem.h"
#include "ORVAMessage.h"
#include "ORVAMoviePlayerWidget.h"
#include "ORVAMultiLineInputDialog.h"
#include "ORVAProcessConsole.h"
#include "ORVAPushButton.h"
#include "ORVARichListViewItem.h"
#include "ORVARotatedLabel.h"
#include "ORVASplashScreen.h"
#include "ORVASplitterHandle.h"
#include "ORVATabbedWorkspace.h"
#include "ORVAToolButton.h"
#include "Q3CheckListItem.h"
#include "Q3IconView.h"
#include "Q3ListBox.h"
#include "QtColorTriangle.h"
#include "QtThumbWheel.h"

#include <QFormLayout>
#include <QPainter>
#include <QTabWidget>

namespace {

// Returns the widget with its own type, so that it can be made, named and stored in one
// expression. The name lets findChild reach it from outside.
template <class Widget> Widget* named(const char* name, Widget* widget)
{
    widget->setObjectName(name);
    return widget;
}

// The layout makes the holder the parent of the widgets, while the holder itself has none until
// the caller puts it somewhere. An empty list is fine: the holder still has its layout, to which
// widgets can be added later.
QWidget* box(QBoxLayout::Direction direction, std::initializer_list<QWidget*> widgets)
{
    auto* const holder = new QWidget;
    auto* const layout = new QBoxLayout(direction, holder);
    layout->setContentsMargins(0, 0, 0, 0);
    for (QWidget* widget : widgets) {
        layout->addWidget(widget);
    }
    return holder;
}

QWidget* row(std::initializer_list<QWidget*> widgets)
{
    return box(QBoxLayout::LeftToRight, widgets);
}

QWidget* column(std::initializer_list<QWidget*> widgets)
{
    return box(QBoxLayout::TopToBottom, widgets);
}

const QPixmap& image(const char* name)
{
    return ORVAGlobalResources::pixmap(name);
}

/// A ball that rolls from left to right for four seconds.
QString recordMovie(const QString& fileName)
{
    // Eighty frames of 50 ms make the four seconds.
    ORVAAviFile* const movie = createAvi(fileName, 50);
    for (int i = 0; i < 80; ++i) {
        QImage frame(320, 180, QImage::Format_RGB32);
        frame.fill(QColor(32, 54, 73));
        QPainter painter(&frame);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setBrush(QColor(255, 190, 60));
        // The centre runs from x = 40 to 40 + 3 * 79 = 277. With a radius of 30 the ball reaches
        // 307 at most and stays inside the 320 pixels.
        painter.drawEllipse(QPoint(40 + 3 * i, 90), 30, 30);
        // The compression is chosen once, with the first frame at hand and before any frame is
        // added.
        if (i == 0) {
            setAviVideoCompression(movie, frame, {"MJPG"});
        }
        addAviFrame(movie, frame);
    }
    closeAvi(movie);
    return fileName;
}

QWidget* backgroundSample(const QString& mode)
{
    auto* const sample = new ORVAAccessibleSizeHintFrame(nullptr);
    sample->setFrameStyle(QFrame::StyledPanel);
    sample->setSizeHint(100, 90);
    QPalette palette = sample->palette();
    // The picture of 40 by 40 is smaller than the sample of 100 by 90, so repeating, stretching
    // and placing it look different. White is the colour of the brush behind it.
    palette.setBrush(
        QPalette::Window, QBrush(Qt::white, image("orvane.png").scaled(40, 40, {}, Qt::SmoothTransformation)));
    sample->setPalette(palette);
    const ORVASmartPtr<ORVATree> node(new ORVATree("bgMode", mode));
    new ORVABackgroundImageHandler(sample, sample, node.get(), QPalette::Window, 8, 8);
    return column({sample, new QLabel(mode)});
}

// QSplitter calls createHandle when a widget is added, so overriding it is enough to get the other
// handles.
class ButtonSplitter : public QSplitter
{
protected:
    QSplitterHandle* createHandle() override { return new ORVASplitterHandle(orientation(), this); }
};

// The list has no parent yet; the splitter or the holder that it is put into takes it over.
Q3ListView* newListView(const char* name, const QStringList& columns)
{
    auto* const list = named(name, new Q3ListView);
    for (const QString& title : columns) {
        list->addColumn(title);
    }
    list->setResizeMode(Q3ListView::LastColumn);
    return list;
}

} // namespace

WidgetGallery::WidgetGallery() : _pages(new QTabWidget(this)), _told(new QLabel("Try something.", this))
{
    setWindowTitle("Orvane's widgets");
    // The pages are built right here, in the order of their tabs, before the first of them is
    // added.
    const std::pair<const char*, QWidget*> pages[] = {{"Text", textPage()},         {"Workspace", workspacePage()},
                                                      {"Values", valuesPage()},     {"Lists", listsPage()},
                                                      {"Pictures", picturesPage()}, {"Windows", windowsPage()}};
    for (const auto& [title, page] : pages) {
        // This relies on every page method returning a holder from row or column, which has a
        // layout. box sets the margins to 0 for the sake of nested holders, so the outermost ones
        // get theirs here.
        page->layout()->setContentsMargins(8, 8, 8, 8);
        _pages->addTab(page, title);
    }
    // Reports contain what the user typed and the code of links. As plain text, a typed <b> is
    // shown as it is and not taken for markup.
    _told->setTextFormat(Qt::PlainText);
    auto* const layout = new QVBoxLayout(this);
    layout->addWidget(_pages);
    layout->addWidget(_told);
    resize(760, 540);
}

// Members are destroyed before QWidget deletes its children, so pages left to QWidget would
// outlive _environment.
WidgetGallery::~WidgetGallery()
{
    // Before the environment that they use.
    delete _pages;
}

void WidgetGallery::tell(const QString& text)
{
    _told->setText(text);
}

QString WidgetGallery::lastTold() const
{
    return _told->text();
}

QWidget* WidgetGallery::textPage()
{
    auto* const label = named(
        "label", new ORVAActiveLabel(
                     "An active label with a <a href='usercmd:reload'>command</a> in its <b>text</b>.", nullptr));
    label->setPalette(palette());
    label->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    connect(label, &ORVAActiveLabel::commandClicked, this, [this](const QString& text) { tell("command " + text); });

    auto* const browser = named("browser", new ORVAActiveTextBrowser(nullptr));
    QString text = "<h3>Active text</h3><p>Links run <a href='js:print(1)'>scripts</a>, give "
                   "<a href='whatsthis:Like this.'>help</a> or jump to the <a href='#end'>end</a>.</p>";
    // The slices lie at 2.5 mm to 100 mm. Forty of them push the last line well down, so that the
    // link to the end has somewhere to jump.
    for (int slice = 1; slice <= 40; ++slice) {
        text += QString("<div>Slice %1 lies at %2 mm.</div>").arg(slice).arg(slice * 2.5);
    }
    browser->setText(text + "<p><a name='end'>The last line.</a></p>");
    connect(
        browser, &ORVAActiveTextBrowser::scriptClicked, this, [this](const QString& code) { tell("script " + code); });
    auto* const findTool = named("find", new ORVAIncrementalFindTool(nullptr));
    findTool->setTextEdit(browser);

    auto* const console = named("console", new ORVADiagnosisConsole(nullptr, false));
    // The messages are not addressed to the console; they go out through the general message
    // functions, as those of any other code would.
    orvaInfo() << "Reading cache...";
    orvaWarning("Gallery") << "The series has gaps between its slices.";
    orvaError("Gallery") << "Module not found in database or locally: " << orvaValString("Threshhold");
    return column({label, browser, findTool, console});
}

QWidget* WidgetGallery::workspacePage()
{
    auto* const workspace = named("workspace", new ORVATabbedWorkspace(nullptr, nullptr));
    workspace->setTabBarVisible(true);
    workspace->setPaletteBackgroundColor(QColor(120, 140, 155));
    int offset = 0;
    // The last two titles try the special cases of addWindow: the long one appears on its tab as
    // "A title tha..." and the empty one as "Untitled".
    for (const char* title : {"Liver", "Lung", "A title that is too long", ""}) {
        auto* const document = new QTextEdit(QString("The document \"%1\"").arg(title));
        document->setWindowTitle(title);
        offset += 45;
        // addWindow returns the child window and not the document, so this places the window with
        // its frame. The offsets 45, 90, 135 and 180 give the corners (30, 25), (120, 70), (210,
        // 115) and (300, 160).
        workspace->addWindow(document)->setGeometry(2 * offset - 60, offset - 20, 320, 200);
    }
    // The workspace also reports null when its windows go while the gallery is being destroyed.
    // With the label as context the handler is disconnected once the label that it writes to is
    // gone.
    connect(workspace, &ORVATabbedWorkspace::windowActivated, _told, [this](const QWidget* window) {
        tell(window ? "window " + window->windowTitle() : "no window");
    });
    return column({workspace});
}

QWidget* WidgetGallery::valuesPage()
{
    const auto intervalSlider = [this](const char* name, Qt::Orientation orientation) {
        auto* const slider = named(name, new ORVAIntervalSlider(nullptr));
        slider->setOrientation(orientation);
        slider->setMinMax(0, 100);
        slider->setInterval(20, 60);
        // Connected after the range and the interval are set, so the starting values are not
        // reported as if the user had chosen them. The wheel below keeps the same order.
        connect(slider, &ORVAIntervalSlider::intervalChanged, this, [this](double lower, double upper) {
            tell(QString("interval %1 %2").arg(lower).arg(upper));
        });
        return slider;
    };
    auto* const wheel = named("wheel", new QtThumbWheel(nullptr));
    wheel->setRange(0, 1000);
    connect(wheel, &QtThumbWheel::valueChanged, this, [this](int value) { tell(QString("wheel %1").arg(value)); });

    auto* const triangle = named("triangle", new QtColorTriangle(nullptr));
    triangle->setMinimumSize(160, 160);
    auto* const color = named("color", new ORVAColorEditButton(nullptr));
    auto* const otherColor = named("otherColor", new ORVAColorEditButton(nullptr));
    // Triangle and button are connected both ways, so the circle ends only if a setter stays quiet
    // about a colour that it already has. The other button is not connected and changes alone.
    connect(triangle, &QtColorTriangle::colorChanged, color, &ORVAColorEditButton::setColor);
    connect(color, &ORVAColorEditButton::colorChanged, triangle, &QtColorTriangle::setColor);
    color->setColor(QColor(220, 120, 40));
    otherColor->setColor(QColor(40, 120, 220));

    auto* const line = new ORVALineEdit(nullptr, 20, "line");
    // This has to come before setText, which goes back to the beginning of the text only if the
    // flag is already set.
    line->setShowLeftSide(true);
    line->setText("/data/studies/2024/thorax");
    auto* const combo = new ORVAAccessibleSizeHintComboBox(nullptr);
    combo->addItems({"Axial", "Coronal", "Sagittal"});
    QWidget* const buttons = row({new ORVAPushButton(1, "Push button", nullptr)});
    // The same icon and text in three styles, to compare the sizes that the button asks for. They
    // join the push button through the layout that row has made.
    for (const auto style : {Qt::ToolButtonIconOnly, Qt::ToolButtonTextBesideIcon, Qt::ToolButtonTextUnderIcon}) {
        auto* const button = new ORVAToolButton(nullptr);
        button->setIcon(image("iconOpen.png"));
        button->setText("Open");
        button->setToolButtonStyle(style);
        buttons->layout()->addWidget(button);
    }

    auto* const group = new ORVAAccessibleSizeHintGroupBox(nullptr);
    group->setTitle("Editors");
    auto* const form = new QFormLayout(group);
    form->addRow("Interval", intervalSlider("interval", Qt::Horizontal));
    form->addRow("Thumb wheel", wheel);
    form->addRow("Colours", row({color, otherColor}));
    form->addRow("Triangle", triangle);
    form->addRow("Line edit", line);
    form->addRow("Choice", combo);
    form->addRow("Buttons", buttons);

    const auto rotated = [](const char* text, ORVARotatedLabel::Rotation rotation) {
        auto* const label = new ORVARotatedLabel(nullptr);
        label->setText(text);
        label->setRotation(rotation);
        // The constructor's Minimum policy would let the label grow in width. Fixed keeps it as
        // narrow as its turned text, while it may still grow in height.
        label->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Minimum);
        return label;
    };
    return row(
        {group, rotated("From bottom to top", ORVARotatedLabel::BottomToTop), intervalSlider("upright", Qt::Vertical),
         rotated("From top to bottom", ORVARotatedLabel::TopToBottom)});
}

QWidget* WidgetGallery::listsPage()
{
    Q3ListView* const rich = newListView("rich", {"Rich text", "Size"});
    rich->setRootIsDecorated(true);
    // The items belong to their parent, the list or another item, so the pointer is kept only
    // where children are added or the item is opened.
    auto* const patient = new ORVARichListViewItem(rich, "<b>Doe, Jane</b><br>born 1961", "<i>2 series</i>");
    new ORVARichListViewItem(
        patient, "<font size=6>MR</font><split><align=center>Head<split><align=bottom><small>T1</small>", "20 slices");
    new ORVARichListViewItem(patient, "<font color=red>CT</font> Thorax", "412 slices");
    patient->setOpen(true);

    Q3ListView* const striped = newListView("striped", {"Striped", "Field", "Target"});
    for (int i = 30; i > 0; --i) {
        auto* const item = new ORVAListViewItem(striped, QString("Filter%1").arg(i), "output0", "View.input0");
        // Only the first column can be renamed, which is the one that the handler below reports.
        item->setRenameEnabled(0, true);
    }
    connect(
        striped, &Q3ListView::itemRenamed, this, [this](Q3ListViewItem* item) { tell("renamed " + item->text(0)); });

    Q3ListView* const checks = newListView("checks", {"Check items"});
    auto* const radios = new Q3CheckListItem(checks, "Interpolation");
    // Radio items exclude each other among the children of one item, so both hang below
    // "Interpolation" and switching one on switches the other off.
    new Q3CheckListItem(radios, "Nearest", Q3CheckListItem::RadioButton);
    (new Q3CheckListItem(radios, "Linear", Q3CheckListItem::RadioButton))->setOn(true);
    radios->setOpen(true);
    new Q3CheckListItem(checks, "Show annotations", Q3CheckListItem::CheckBox);

    auto* const listBox = named("listBox", new Q3ListBox);
    listBox->insertStringList({"Bone", "Lung", "Soft tissue"});
    // The signal carries only the index, so the text is looked up when it arrives.
    connect(listBox, &Q3ListBox::selected, this, [=](int index) { tell("selected " + listBox->text(index)); });
    auto* const icons = named("icons", new Q3IconView);
    icons->setResizeMode(Q3IconView::Adjust);
    new Q3IconViewItem(icons, "New", image("iconNew.png"));
    new Q3IconViewItem(icons, "Open", image("iconOpen.png"));
    new Q3IconViewItem(icons, "Save", image("iconSave.png"));
    new Q3IconViewItem(icons, "Show all", image("iconShowAll.png"));
    // A click beside the icons comes with a null item and is reported as "icon" without a name.
    connect(icons, &Q3IconView::clicked, this, [this](const Q3IconViewItem* item) {
        tell("icon " + (item ? item->text() : QString()));
    });

    auto* const splitter = named("splitter", new ButtonSplitter);
    splitter->setHandleWidth(6);
    splitter->addWidget(rich);
    splitter->addWidget(striped);
    return column({splitter, row({checks, listBox, icons})});
}

QWidget* WidgetGallery::picturesPage()
{
    auto* const player = named("player", new ORVAMoviePlayerWidget(nullptr));
    // recordMovie returns the name only after it has closed the file, so the player finds a
    // complete movie. It is written anew whenever a gallery is made.
    player->setFilename(recordMovie(_environment.home() + "/ball.avi"));
    auto* const view = new ORVAImageView(nullptr);
    view->setSizeHint({320, 240});
    view->setImage(image("splash.png").toImage());
    QWidget* const backgrounds = row({});
    for (const char* mode : {"Repeat", "SmoothStretch", "SmoothFit", "Center", "BottomRight", "ResizedBox"}) {
        backgrounds->layout()->addWidget(backgroundSample(mode));
    }
    // The samples keep the height that they ask for, and the player and the image get the rest of
    // the page.
    backgrounds->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    return column({row({player, view}), backgrounds});
}

QWidget* WidgetGallery::windowsPage()
{
    auto* const console = named("process", new ORVAProcessConsole(nullptr));
    console->setProcess(new QProcess, true, true);
    auto* const run = new ORVAPushButton(1, "Run a program", nullptr, "run");
    connect(run, &QPushButton::clicked, console, [console] {
        // The shell sorts the two words from its input into apple and pear, writes a line to the
        // error output, then "done" without a line end, and leaves with code 3. One click thus
        // shows both outputs, an unfinished last line and a failure.
        console->start("sh", {"pear\napple\n"}, {"-c", "sort; echo nothing more >&2; printf done; exit 3"});
    });

    auto* const ask = new ORVAPushButton(1, "Ask for a text", nullptr, "ask");
    connect(ask, &QPushButton::clicked, this, [this] {
        bool cancelled = false;
        // The call sets `cancelled`, so it is read only afterwards. simplified() turns line breaks
        // and runs of spaces into single spaces, so a text of several lines fits the line at the
        // bottom: "a", a line break and "b" become "a b".
        const QString text = ORVAMultiLineInputDialog::getMultiLineText(cancelled, this, {}, "Comment", false, true);
        tell(cancelled ? "cancelled" : "text " + text.simplified());
    });

    auto* const splashButton = new ORVAPushButton(1, "Show the splash screen", nullptr, "splash");
    // A checkable button sends its state with toggled, which setVisible takes as it is: pressed in
    // shows the splash screen, released hides it.
    splashButton->setCheckable(true);
    auto* const splash = new ORVASplashScreen(console, image("splash.png"));
    splash->setVersionString("Orvane 1.0");
    splash->setInfoString("Built for the gallery of widgets");
    splash->showMessage("Parsing files...", 0.6f);
    connect(splashButton, &QPushButton::toggled, splash, &QWidget::setVisible);
    return column({row({run, ask, splashButton}), console});
}
