#pragma once

#include "PanelEnvironment.h"

#include <QOpenGLWidget>

/// Panels with the shipped definitions of the VTK module and its controls.
class VTKPanels : public PanelEnvironment
{
public:
    VTKPanels()
    {
        const QString modules = QString::fromLocal8Bit(buildFolder()) + "/OrvaModules/std/";
        const std::unique_ptr<ORVAODLParser> parser(orvaPrefs->createODLParser());
        parser->parseORVAODL(modules + "core/definitions/vtk.def");
        struct Factory : ORVAWidgetControlFactory
        {
            using ORVAWidgetControlFactory::addWidgetControls;
        };
        Factory::addWidgetControls(parser->getTree());
        ORVAModuleDatabase::self()->parseFileAndUpdateModules(modules + "vtk/vtk.def", true, false);
    }

    /// The format that the program asks for; before the application object is made.
    static void requestOpenGL()
    {
        QSurfaceFormat format;
        format.setProfile(QSurfaceFormat::CompatibilityProfile);
        format.setVersion(2, 1);
        format.setDepthBufferSize(24);
        QSurfaceFormat::setDefaultFormat(format);
        QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts);
    }

    /// Null when the window or its rendering does not come.
    static QOpenGLWidget* open(ORVAModule* module, const QString& window)
    {
        ORVAWindowControl* const shown = module->showWindow(window);
        return shown && QTest::qWaitForWindowExposed(shown->widget()) ? shown->widget()->findChild<QOpenGLWidget*>()
                                                                      : nullptr;
    }
};
