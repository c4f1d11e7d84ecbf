#pragma once

#include "kxBase.h"
#include "KXExport.h"

#include <string>
#include <vector>

namespace kx {

class BaseOp;
class Field;
class FieldContainer;

/// Calls back on every change and touch of the field it is attached to.
class FieldSensor
{
public:
    void* user = nullptr;
    void (*cb)(void* user, void* field) = nullptr;
    Field* field = nullptr;
};

/// A named value of a module that others can follow, and that tells its module when it changes.
///
/// A change or touch is delivered at once and in this order: to the owning module, to connected fields, to sensors.
/// Whoever sets the field again meanwhile causes another round after the present one. Any of them may delete the field.
class KX_EXPORT Field
{
    KX_ROOT_CLASS(Field)
public:
    explicit Field(const std::string& name = std::string());
    /// A copy has the name only: no value, connections or sensors.
    Field(const Field& other);
    Field& operator=(const Field& other);
    virtual ~Field();

    virtual void setStringValue(const std::string& text) = 0;
    virtual std::string getStringValue() const = 0;
    /// The value without its text, for fields of one or a few numbers: at most size of them. Returns how many, else 0.
    virtual int getNumbers(double* numbers, int size) const;
    virtual int isValidValue() const { return 1; }
    /// 1 where the value is something that the field only refers to, as with images.
    virtual int hasReferencedValue() const { return 0; }
    /// Takes the value of a connected source; as text unless a class knows better.
    virtual void copyValue(const Field& source);

    const std::string& getName() const { return _name; }
    /// Null outside a module.
    BaseOp* getBaseOp() const;

    /// For module code: tells connected fields and sensors. The strength makes no difference.
    void notifyAttachments(int strength = 2);
    /// For users: as if the value had been set again.
    void touch();
    /// Sets the value for a user or a connected field: everybody is told, also when it is the same as before.
    void setFromOutside(const std::string& text);
    template <class Setter> void changeFromOutside(Setter set);

    int isActiveAttachments() const;

    /// This field follows the source from now on and takes its value at once.
    void attachField(Field& source, int mode = 0);
    /// The same without taking the value.
    void linkTo(Field& source);
    void detachSourceFields();
    /// Ends all connections and lets go of all sensors, without a word.
    void isolate();
    int getNumSourceFields() const { return int(_sources.size()); }
    Field* getSourceField(int i) const;
    /// The destinations may have gaps, null, while they are being told of a change.
    int getNumDestinationFields() const { return int(_destinations.size()); }
    Field* getDestinationField(int i) const;

    /// For all fields of the process. While off, values are stored and nobody is told.
    static void enableNotifications() { _areNotificationsEnabled = true; }
    static void disableNotifications() { _areNotificationsEnabled = false; }
    static int isEnabledNotifications() { return _areNotificationsEnabled; }

protected:
    enum class Cause {
        Changed,  ///< another value: everybody must see it
        Outside,  ///< a user, or a connected field, set the same value again
        Announced ///< the module says so itself, and need not hear it while it is at work
    };

    /// The last act of every setter.
    void valueSet(bool hasChanged);
    void notify(Cause cause);
    /// Runs before anything else, also while notifications are off.
    virtual void passStaleness() {}
    virtual void tellModule(Cause cause);
    /// The followers are about to lose this field.
    virtual void leaveFollowers() {}
    /// A connection to a source ended.
    virtual void sourceDetached(Field& source);

private:
    friend class FieldContainer;
    friend class SensorLink;
    struct Delivery;

    void deliver(Cause cause, const Delivery& delivery);
    void tellDestinations(const Delivery& delivery);
    /// What attachments missed while they were inactive.
    void tellWhatWasMissed();
    template <class Item> void removeFrom(std::vector<Item*>& list, const Item* item);

    std::string _name;
    FieldContainer* _container = nullptr;
    std::vector<Field*> _sources;
    std::vector<Field*> _destinations;
    std::vector<FieldSensor*> _sensors;
    Delivery* _delivery = nullptr;
    bool _isMissed = false;

    static bool _areNotificationsEnabled;
    static bool _isSetFromOutside;
};

/// Attaches sensors to fields; each sensor has one field at most.
class KX_EXPORT SensorLink
{
public:
    static void attach(FieldSensor& sensor, Field& field);
    static void detach(FieldSensor& sensor);
};

template <class Setter> void Field::changeFromOutside(Setter set)
{
    struct Flag
    {
        Flag() { _isSetFromOutside = true; }
        ~Flag() { _isSetFromOutside = false; }
    } flag;
    set();
    // A class whose setter tells nobody leaves the flag up. Otherwise the field may be gone by now.
    if (_isSetFromOutside) {
        notify(Cause::Outside);
    }
}

} // namespace kx
