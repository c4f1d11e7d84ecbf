#include "sceneBridge.h"

#include "SceneBridgeMessages.h"
#include "SceneBridgeTypes.h"
#include "SceneGuards.h"

#include <Inventor/actions/SoWriteAction.h>
#include <Inventor/nodes/SoSeparator.h>
#include <Inventor/SoDB.h>
#include <Inventor/SoOutput.h>

#include <cstdlib>
#include <cstring>

namespace {

constexpr size_t _initialBufferSize = 1024;

SoWriteAction* writeActionOf(void* handle)
{
    return static_cast<SoWriteAction*>(handle);
}

void* writtenText(void* action, size_t& size)
{
    void* text = nullptr;
    size = 0;
    if (!writeActionOf(action)->getOutput()->getBuffer(text, size)) {
        size = 0;
        return nullptr;
    }
    return text;
}

} // namespace

void* InvCreateSceneFromFile(const char* fileName)
{
    if (sceneBridgeIsNull(fileName, __func__)) {
        return nullptr;
    }
    catchUpClock();
    SceneInput input;
    if (!input.openFile(fileName, FALSE)) {
        sceneBridgeReport("Could not open file ", fileName);
        return nullptr;
    }
    SoSeparator* scene = SoDB::readAll(&input);
    if (!scene) {
        sceneBridgeReport("bad file format ", fileName);
    }
    return scene;
}

void* InvCreateSceneFromString(const char* text)
{
    return sceneBridgeIsNull(text, __func__) ? nullptr : InvCreateSceneFromBuffer(text, strlen(text));
}

void* InvCreateSceneFromBuffer(const void* buffer, size_t size)
{
    if (sceneBridgeIsNull(buffer, __func__)) {
        return nullptr;
    }
    catchUpClock();
    SceneInput input;
    input.setBuffer(buffer, size);
    SoNode* node = nullptr;
    return SoDB::read(&input, node) ? node : nullptr;
}

void* InvCreateWriteAction()
{
    return new SoWriteAction;
}

void InvWriteActionUseBuffer(void* action)
{
    if (sceneBridgeIsNull(action, __func__)) {
        return;
    }
    size_t size = 0;
    void* former = writtenText(action, size);
    writeActionOf(action)->getOutput()->setBuffer(malloc(_initialBufferSize), _initialBufferSize, realloc);
    free(former);
}

void InvWriteActionApplyNode(void* action, void* node)
{
    if (!sceneBridgeIsNull(action, __func__) && !sceneBridgeIsNull(node, __func__)) {
        writeActionOf(action)->apply(static_cast<SoNode*>(node));
    }
}

void* InvWriteActionGetBuffer(void* action, size_t* size)
{
    if (!size || sceneBridgeIsNull(action, __func__)) {
        return nullptr;
    }
    return writtenText(action, *size);
}

void InvDeleteWriteAction(void* action)
{
    if (sceneBridgeIsNull(action, __func__)) {
        return;
    }
    size_t size = 0;
    void* text = writtenText(action, size);
    delete writeActionOf(action);
    free(text);
}
