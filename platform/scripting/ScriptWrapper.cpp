#include "ScriptWrapper.h"

ScriptWrapper::~ScriptWrapper() = default;
