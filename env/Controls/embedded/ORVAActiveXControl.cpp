#include "ORVAActiveXControl.h"

#include "ORVAMessage.h"

ORVAActiveXControl::ORVAActiveXControl()
{
    _expandX = true;
    _expandY = true;
}

void ORVAActiveXControl::setup(QWidget* parent)
{
    _widget = new QWidget(parent);
    if (ORVATree* classId = findLocal(QStringLiteral("classId"))) {
        orvaSemanticError(classId) << "ActiveX control could not be created";
    }
}

#include "moc_ORVAActiveXControl.cpp"
