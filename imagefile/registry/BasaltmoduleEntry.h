#pragma once

#include "BasaltbaseClass.h"

class BasaltmoduleBase;

/// A format: what a plug-in registers with BasaltaddModule while it is loaded, usually as a static object.
class BASALT_EXPORT BasaltmoduleEntry : public BasaltbaseClass
{
public:
    enum Flags {
        CanWrite = 1,
        CanRead = 2,
        /// Files are read with it only when they are said to be of this format.
        OnlyByName = 4,
    };

    BasaltmoduleEntry() : BasaltbaseClass(ModuleEntry) {}
    /// Takes it out of the registry. An override of exit is no longer heard then.
    ~BasaltmoduleEntry() override;

    /// An override that succeeds calls this one, or it is called again.
    virtual int init();
    virtual void exit() { _isInitialized = false; }
    virtual const char* getName() const = 0;
    /// Separated by blanks, or null.
    virtual const char* getAliasList() const = 0;
    virtual const char* getInfo() const = 0;
    virtual const char* getCopyright() const = 0;
    virtual int getFlags() const = 0;
    virtual bool checkName(const char* name) const;
    virtual bool checkAliasList(const char* name) const;
    /// The properties that the module accepts for writing, ended by 0, or null.
    virtual const int* getImageProps() const = 0;
    virtual const int* getFormatProps() const = 0;
    virtual int getTagName(int tag, const char** name) const;
    virtual int getTagByName(const char* name, int* tag) const;
    virtual int getDefaultTagType(int tag, int* type, int* bits, int* moduleValue, int* formatType) const;
    /// For one image. Null when there is no memory.
    virtual BasaltmoduleBase* createModule() = 0;
    virtual void deleteModule(BasaltmoduleBase* module) = 0;

    int initIfNecessary() { return _isInitialized ? 0 : init(); }

private:
    bool _isInitialized = false;
};
