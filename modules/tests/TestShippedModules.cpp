#include "EditorTest.h"
#include "ORVAApplicationManager.h"
#include "ORVADiagnosis.h"
#include "ORVAFile.h"
#include "ORVAModule.h"
#include "ORVAModuleDatabase.h"
#include "ORVANetwork.h"
#include "ORVATree.h"
#include "ORVAWindowControl.h"

#include <QGLWidget>
#include <QScreen>

namespace {

const QMap<QString, ORVATree*>& definitions()
{
    return ORVAModuleDatabase::self()->getAllModules(false);
}

/// The examples show something bright on a dark ground. A view that was not drawn yet has a panel's light grey.
bool showsSomething(QGLWidget* view)
{
    const QImage picture = view->screen()->grabWindow(view->winId()).toImage();
    int bright = 0;
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x) {
            bright += qGray(picture.pixel(x, y)) > 110;
        }
    }
    const double share = double(bright) / std::max(1, picture.width() * picture.height());
    return share > 0.02 && share < 0.35;
}

} // namespace

/// Every module that comes with the program, as a user meets it first. New ones join by themselves.
class TestShippedModules : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        QVERIFY(definitions().size() > 300);
        connect(ORVADiagnosis::self(), &ORVADiagnosis::message, this, [this](const QString& line) {
            // The X server, without a window manager, has complaints of its own.
            if (!line.contains("QXcbConnection") && !line.contains(">Info: <")) {
                _messages += line;
            }
        });
    }

    void init() { _messages.clear(); }

    void showsItsPanelsAndSurvivesSaving_data()
    {
        QTest::addColumn<QString>("type");
        for (const QString& type : definitions().keys()) {
            QTest::newRow(qPrintable(type)) << type;
        }
    }

    void showsItsPanelsAndSurvivesSaving()
    {
        QFETCH(QString, type);
        const QString first = QDir::home().filePath("first.orva");
        const QString second = QDir::home().filePath("second.orva");
        {
            ORVANetwork network;
            ORVAModule* const module = network.createModule(type);
            QVERIFY(module && module->isValid());
            for (ORVAWindowControl* window : {module->showParameterWindow(), module->showAutomaticWindow()}) {
                QVERIFY(window && QTest::qWaitForWindowExposed(window->widget()));
            }
            module->closeAllWindows();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
            QVERIFY(network.saveToFile(first));
        }
        {
            ORVANetwork network;
            QVERIFY(network.loadFromFile(first));
            QVERIFY(network.saveToFile(second));
        }
        QCoreApplication::processEvents();
        if (type == "SoFile") {
            // The scene graph says so whenever such a node is loaded without a file.
            QCOMPARE(_messages.filter("Undefined filename").size(), 1);
            _messages.removeLast();
        }
        QVERIFY2(_messages.isEmpty(), qPrintable(_messages.join('\n')));
        // A manipulator takes its plane through a rotation.
        static const QRegularExpression roundingError("-?[0-9.]+e-07");
        const auto linesOf = [](const QString& file) {
            return ORVAFile::readFileAsString(file).replace(roundingError, "0").split('\n');
        };
        QCOMPARE(linesOf(second), linesOf(first));
    }

    void exampleStartsAndShowsSomething_data()
    {
        QTest::addColumn<QString>("type");
        for (const ORVATree* definition : definitions()) {
            if (definition->getFile().contains("/std/examples/")) {
                QTest::newRow(qPrintable(definition->getValue())) << definition->getValue();
            }
        }
    }

    void exampleStartsAndShowsSomething()
    {
        QFETCH(QString, type);
        ORVAWindowControl* const window = ORVAApplicationManager::self()->runApplication(type, {});
        QVERIFY(window);
        const QSize firstSize = window->widget()->size();
        QVERIFY(QTest::qWaitForWindowExposed(window->widget()));
        for (QGLWidget* view : window->widget()->findChildren<QGLWidget*>()) {
            QTRY_VERIFY_WITH_TIMEOUT(!view->isVisible() || showsSomething(view), 120000);
        }
        // Under a window manager, a window that grows late loses its place.
        QCOMPARE(window->widget()->size(), firstSize);
        window->module()->closeAllWindows();
        QVERIFY2(_messages.isEmpty(), qPrintable(_messages.join('\n')));
    }

    void exampleSavesWhatPeopleSet_data() { exampleStartsAndShowsSomething_data(); }

    void exampleSavesWhatPeopleSet()
    {
        QFETCH(QString, type);
        ORVANetwork network;
        ORVAModule* const module = network.createModule(type);
        const ORVATree* const interface = module->odlTree()->findLocal("Interface");
        ORVATreeVector entries;
        interface->findLocal("Parameters")->findAllLocal(entries, "Field");
        for (ORVATree* entry : entries) {
            // What the module finds out is saved nowhere.
            const ORVATree* const inner = entry->findLocal("internalName");
            if (inner && !module->lookupField(inner->getValue())->needsToBeStored()) {
                QVERIFY2(!module->lookupField(entry->getValue())->needsToBeStored(), qPrintable(entry->getValue()));
            }
        }
        if (ORVAField* const series = module->lookupField("filename")) {
            QVERIFY(!module->field("patient")->stringValue().isEmpty());
            series->setStringValue("");
            ORVANetwork again;
            again.loadFromTree(network.storeToTree());
            QTest::qWait(50);
            QCOMPARE(again.modules().first()->field("filename")->stringValue(), QString());
            QCOMPARE(again.modules().first()->field("patient")->stringValue(), QString());
        }
    }

private:
    QStringList _messages;
};

int main(int argc, char** argv)
{
    return runTestInEditor<TestShippedModules>(argc, argv);
}

#include "TestShippedModules.moc"
