/*
 * Picks a format module by taking the entries of the module database through one or more passes.
 * tryAll offers the entries, matchOf tells whether one belongs to the pass, and tryWrite or
 * tryRead creates the module and lets it judge the parameter sets or the file's header. The first
 * success ends the search and stays in _module until takeModule. _stage and _firstError are shared
 * by the trials of a pass and decide which error is reported when none succeeds.
 */
#include "BasaltformatModuleFind.h"

#include "BasaltfileHandleBase.h"
#include "BasaltmoduleDatabase.h"
#include "Basaltparset.h"

namespace {

// Carries both lists through the single user pointer of the scan callback, which can't capture
// anything as it has to convert to a plain function pointer.
struct PropertyCheck
{
    const int* accepted; ///< ended by 0
    const int* alwaysAccepted;
};

// Gives false for code 0, which is the end mark of the lists.
bool isListed(const int* codes, int code)
{
    while (*codes && *codes != code) {
        ++codes;
    }
    return *codes;
}

/// Whether a parameter set has nothing but accepted properties.
bool areListed(Basalthandle set, const int* accepted, const int* alwaysAccepted)
{
    PropertyCheck check{accepted, alwaysAccepted};
    int unknown = 0;
    BasaltscanParset(
        set,
        [](int code, int, int, const void*, void* user) -> int {
            // Gives 1 for a property on neither list, and a result other than 0 ends the scan, so
            // one such property is enough.
            const PropertyCheck& lists = *static_cast<const PropertyCheck*>(user);
            return !isListed(lists.accepted, code) && !isListed(lists.alwaysAccepted, code);
        },
        &unknown, &check);
    return !unknown;
}

/// What a module that tries to read a file is given, so that a failure leaves the caller's sets as they are.
class TrialParsets
{
public:
    int copy(Basalthandle imageSet, Basalthandle formatSet)
    {
        const int error = BasaltcopyParset(imageSet, &image);
        return error ? error : BasaltcopyParset(formatSet, &format);
    }

    Basaltparset image{BasaltbaseClass::ImageParset};
    Basaltparset format{BasaltbaseClass::FormatParset};
};

} // namespace

// A missing name is let through only when isNameNeeded is false, as in reading, where the file
// itself can show its format. Missing flags count as none.
int BasaltformatModuleFind::readFormat(bool isNameNeeded)
{
    const int error = BasaltgetFormatName(_formatSet, _name, sizeof _name);
    if (error && (isNameNeeded || error != kBasalterrNoFormatName)) {
        return error;
    }
    if (BasaltgetFormatFlags(_formatSet, &_flags) != 0) {
        _flags = 0;
    }
    return 0;
}

// Gives one Match bit, or 0 for an entry that is out. Since it is a single bit, passes with
// different masks don't offer an entry twice. When reading, an OnlyByName entry is left out of
// both the alias and the trial pass.
int BasaltformatModuleFind::matchOf(const BasaltmoduleEntry& entry, bool isReading) const
{
    const int flags = entry.getFlags();
    const bool isOnlyByName = isReading && flags & BasaltmoduleEntry::OnlyByName;
    if (!(flags & (isReading ? BasaltmoduleEntry::CanRead : BasaltmoduleEntry::CanWrite))) {
        return 0;
    }
    if (*_name && entry.checkName(_name)) {
        return ByName;
    }
    if (isOnlyByName) {
        return 0;
    }
    return *_name && entry.checkAliasList(_name) ? ByAlias : ByTrial;
}

/// Offers the entries one after another until one succeeds. Gives the error that says best why none did.
template <class Trial> int BasaltformatModuleFind::tryAll(int mask, const Trial& trial)
{
    // A pass starts afresh, so callers must save the error of the pass before if they still need
    // it.
    _module.reset();
    _stage = NoModule;
    _isAlternativeColor = false;
    _firstError = 0;
    for (BasaltmoduleEntry* const entry : BasaltmoduleDatabase::get().entries()) {
        if (trial(*entry, mask) == 0) {
            return 0;
        }
    }
    return _firstError ? _firstError : int(kBasalterrUnknownFormat);
}

void BasaltformatModuleFind::note(int error)
{
    // That a file is of another format says less than what is wrong with it.
    if (!_firstError && error != kBasalterrUnknownFormat) {
        _firstError = error;
    }
}

int BasaltformatModuleFind::findForWrite()
{
    if (const int error = readFormat(true)) {
        return error;
    }
    const auto trial = [this](BasaltmoduleEntry& entry, int mask) {
        return matchOf(entry, false) & mask ? tryWrite(entry) : int(kBasalterrUnknownFormat);
    };
    int error = 0;
    if (!*_name) {
        error = tryAll(Any, trial);
    } else if ((error = tryAll(ByName, trial))) {
        // The error by name gives way only to a success or to a more telling error. If the named
        // module refuses an image property and no alias matches, this pass gives
        // kBasalterrUnknownFormat and the property error stays. There is no trial pass: a name
        // that nobody answers to isn't replaced by a guess.
        const int aliasError = tryAll(ByAlias, trial);
        if (aliasError != kBasalterrUnknownFormat) {
            error = aliasError;
        }
    }
    if (error) {
        _module.reset();
    }
    // The alternative colour space is reported through a code other than 0, yet _module is kept,
    // as the caller goes on with it.
    return error ? error : _isAlternativeColor ? int(kBasalterrAlternativeColorSpace) : 0;
}

int BasaltformatModuleFind::tryWrite(BasaltmoduleEntry& entry)
{
    // The stage never falls within a pass. It tells how far the best entry has come, not this one.
    _stage = std::max(_stage, ModuleFound);
    int error = checkImageProperties(entry);
    if (!error) {
        error = checkFormatProperties(entry);
    }
    if (error) {
        // A module that got further says more.
        if (_stage == ModuleFound) {
            // An entry without a property list gives kBasalterrPropertyNotFound. As an unknown
            // format it is ignored by note, so it can't hide a better error.
            note(error == kBasalterrPropertyNotFound ? int(kBasalterrUnknownFormat) : error);
        }
        return error;
    }

    _stage = std::max(_stage, ModuleChosen);
    BasaltModulePointer module(entry.createModule(), {&entry});
    if (!module) {
        if (_stage == ModuleChosen) {
            note(kBasalterrOutOfMemory);
        }
        return kBasalterrOutOfMemory;
    }
    _stage = ModuleMade;
    module->setImageParset(_imageSet);
    module->setFormatParset(_formatSet);
    error = module->checkWriteParsets();
    if (error && error != kBasalterrAlternativeColorSpace) {
        note(error);
        return error;
    }
    // Only 0 or kBasalterrAlternativeColorSpace gets here, so this is true just for the latter.
    _isAlternativeColor = error;
    _module = std::move(module);
    return 0;
}

int BasaltformatModuleFind::checkImageProperties(const BasaltmoduleEntry& entry) const
{
    static const int always[] = {Basaltcode("IDir"), Basaltcode("IBas"), 0};
    static const int alwaysWithTags[] = {Basaltcode("IDir"), Basaltcode("IBas"), Basaltcode("FDir"), 0};
    const int* const accepted = entry.getImageProps();
    if (!accepted) {
        return kBasalterrPropertyNotFound;
    }
    // The tag directory is accepted without being on the module's list, unless
    // kBasaltfmtFlagCheckTagDirectory asks for the check. An entry without a list has been refused
    // above, whatever the flags say.
    const bool isKnown =
        _flags & kBasaltfmtFlagAnyImageProperty ||
        areListed(_imageSet, accepted, _flags & kBasaltfmtFlagCheckTagDirectory ? always : alwaysWithTags);
    return isKnown ? 0 : int(kBasalterrUnknownImageProperty);
}

int BasaltformatModuleFind::checkFormatProperties(const BasaltmoduleEntry& entry) const
{
    static const int always[] = {Basaltcode("Name"), Basaltcode("Flag"), 0};
    // Unlike for image properties, the flag comes first here, so it also admits an entry that has
    // no list.
    if (_flags & kBasaltfmtFlagAnyFormatProperty) {
        return 0;
    }
    const int* const accepted = entry.getFormatProps();
    if (!accepted) {
        return kBasalterrPropertyNotFound;
    }
    return areListed(_formatSet, accepted, always) ? 0 : int(kBasalterrUnknownFormatProperty);
}

int BasaltformatModuleFind::findForRead(BasaltfileHandleBase& file)
{
    if (const int error = readFormat(false)) {
        return error;
    }
    const auto trial = [&](BasaltmoduleEntry& entry, int mask) {
        return matchOf(entry, true) & mask ? tryRead(entry, file) : int(kBasalterrUnknownFormat);
    };
    if (!*_name) {
        return tryAll(Any, trial);
    }
    int error = tryAll(ByName, trial);
    if (error) {
        error = tryAll(ByAlias, trial);
    }
    // The name is only a hint when reading: if neither name nor alias leads to a module that reads
    // the file, the remaining entries are tried. The error returned is then that of this last
    // pass.
    return error ? tryAll(ByTrial, trial) : 0;
}

int BasaltformatModuleFind::tryRead(BasaltmoduleEntry& entry, BasaltfileHandleBase& file)
{
    // Reading has no property checks beforehand, so a trial starts at this stage.
    _stage = std::max(_stage, ModuleChosen);
    BasaltModulePointer module(entry.createModule(), {&entry});
    TrialParsets trial;
    int error = module ? trial.copy(_imageSet, _formatSet) : int(kBasalterrOutOfMemory);
    if (error) {
        if (_stage == ModuleChosen) {
            note(error);
        }
        return error;
    }
    _stage = ModuleMade;
    // An earlier trial may have left the file at another position.
    error = file.seek(0, BasaltfileHandleBase::FromStart);
    if (!error) {
        module->setImageParset(&trial.image);
        module->setFormatParset(&trial.format);
        module->setFileHandle(&file);
        error = module->readHeader();
    }
    if (!error) {
        // Only a header that was read in full reaches the caller's sets.
        error = BasaltcopyParset(&trial.image, _imageSet);
    }
    if (!error) {
        error = BasaltcopyParset(&trial.format, _formatSet);
    }
    if (error) {
        note(error);
        return error;
    }
    // The copies end with this function, so a module that is kept must be turned to the caller's
    // sets.
    module->setImageParset(_imageSet);
    module->setFormatParset(_formatSet);
    _module = std::move(module);
    return 0;
}
