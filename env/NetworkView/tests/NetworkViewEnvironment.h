#pragma once

#include "NetworkEnvironment.h"
#include "ORVAField.h"
#include "ORVAFieldMonitor.h"
#include "ORVAGLNetworkView.h"
#include "ORVAModuleVisualImpl.h"
#include "ORVANetworkPrefs.h"
#include "ORVANetworkView.h"
#include "ORVASharedGLWidget.h"
#include "ORVASharedTextures.h"

#include <QSurfaceFormat>

/// What network views need to live in a test program.
class NetworkViewEnvironment : public NetworkEnvironment
{
public:
    NetworkViewEnvironment()
    {
        // The images lie there.
        orvaPrefs->setVariable(
            QStringLiteral("ModulePath"), QString::fromLocal8Bit(buildFolder()) + QStringLiteral("/OrvaModules"));
        ORVAFieldMonitor::init();
        ORVAModuleVisualImpl::init();
        ORVASharedGLWidget::init();
        ORVANetworkPrefs::init();
    }

    ~NetworkViewEnvironment()
    {
        ORVASharedGLWidget::cleanup();
        ORVASharedTextures::cleanup();
    }

    /// To be called before the application is made.
    static void requestOpenGL()
    {
        QSurfaceFormat format;
        format.setProfile(QSurfaceFormat::CompatibilityProfile);
        format.setVersion(2, 1);
        QSurfaceFormat::setDefaultFormat(format);
        QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts);
    }
};
