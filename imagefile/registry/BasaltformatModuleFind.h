#pragma once

#include "BasaltimageIO.h"

/// Chooses the format module that reads or writes a file: by its name, then by another name, then by trying all.
class BasaltformatModuleFind
{
public:
    BasaltformatModuleFind(Basalthandle imageSet, Basalthandle formatSet) : _imageSet(imageSet), _formatSet(formatSet)
    {
    }

    /// 313 when the module writes the image only in its alternative colour space.
    int findForWrite();
    /// Also reads the header of the file into the parameter sets.
    int findForRead(BasaltfileHandleBase& file);
    BasaltModulePointer takeModule() { return std::move(_module); }

private:
    enum Match { ByName = 1, ByAlias = 2, ByTrial = 4, Any = 7 };
    enum Stage { NoModule, ModuleFound, ModuleChosen, ModuleMade };

    int readFormat(bool isNameNeeded);
    int matchOf(const BasaltmoduleEntry& entry, bool isReading) const;
    template <class Trial> int tryAll(int mask, const Trial& trial);
    void note(int error);
    int tryWrite(BasaltmoduleEntry& entry);
    int tryRead(BasaltmoduleEntry& entry, BasaltfileHandleBase& file);
    int checkImageProperties(const BasaltmoduleEntry& entry) const;
    int checkFormatProperties(const BasaltmoduleEntry& entry) const;

    const Basalthandle _imageSet;
    const Basalthandle _formatSet;
    char _name[32] = "";
    int _flags = 0;
    BasaltModulePointer _module;
    Stage _stage = NoModule;
    bool _isAlternativeColor = false;
    int _firstError = 0;
};
