#pragma once

#include "kxCAPI.h"

#include <string>

/// A module as the environment sees it: created by name, used by handles.
class KXModuleHandle
{
public:
    explicit KXModuleHandle(const char* type)
    {
        KXLoadLibrary("KXTestModules");
        _module = KXCreateModuleFromName(type);
    }
    ~KXModuleHandle() { KXDeleteModule(_module); }
    KXModuleHandle(const KXModuleHandle&) = delete;
    KXModuleHandle& operator=(const KXModuleHandle&) = delete;

    void* get() const { return _module; }
    void* release()
    {
        void* const module = _module;
        _module = nullptr;
        return module;
    }
    void* field(const char* name) const { return KXModuleGetField(_module, name); }
    std::string value(const char* name) const { return valueOf(field(name)); }
    int set(const char* name, const std::string& text) const { return KXFieldSetValue(field(name), text.c_str()); }

    static std::string valueOf(void* field)
    {
        std::string text(size_t(KXFieldGetValue(field, nullptr, 0)), ' ');
        KXFieldGetValue(field, text.data(), int(text.size()));
        if (!text.empty()) {
            text.pop_back();
        }
        return text;
    }

private:
    void* _module = nullptr;
};

/// Calls a function on every change of a field.
template <class Function> class KXSensor
{
public:
    KXSensor(void* field, Function function) : _function(function)
    {
        _sensor = KXCreateFieldSensor(
            this, [](void* self, void* changed) { static_cast<KXSensor*>(self)->_function(changed); });
        KXFieldSensorAttach(_sensor, field);
    }
    ~KXSensor() { KXDeleteFieldSensor(_sensor); }
    KXSensor(const KXSensor&) = delete;
    KXSensor& operator=(const KXSensor&) = delete;

private:
    Function _function;
    void* _sensor;
};
