#include "ORVAField.h"

#include "numberText.h"
#include "ORVAFieldMonitor.h"
#include "ORVAFieldOwner.h"
#include "ORVAFieldValidator.h"

#include "kxCAPI.h"
#include "sceneBridge.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

using NumberReader = int (*)(void* field, double* numbers);

template <void (*Read)(void* field, float* numbers), int Count> int readVector(void* field, double* numbers)
{
    float floats[Count];
    Read(field, floats);
    std::transform(floats, floats + Count, numbers, orvaDecimal);
    return Count;
}

template <class Number, Number (*Read)(void* field)> int readNumber(void* field, double* numbers)
{
    *numbers = Read(field);
    return 1;
}

int readUnsigned(void* field, double* numbers)
{
    // Beyond the range of int a negative number: the scene graph refuses that one when it is written back, so that
    // touching the field doesn't change the value.
    *numbers = static_cast<int>(InvSFUInt32FieldGetValue(field));
    return 1;
}

int readNothing(void*, double*)
{
    return 0;
}

/// How the numbers of a scene-graph field type are read without their text.
NumberReader inventorNumberReader(const char* type)
{
    static const struct
    {
        const char* type;
        NumberReader read;
    } readers[] = {
        {"SFFloat", readNumber<float, InvSFFloatFieldGetValue>},
        {"SoSFDouble", readNumber<double, InvSFDoubleFieldGetValue>},
        {"SFInt32", readNumber<int, InvSFInt32FieldGetValue>},
        {"SFUInt32", readUnsigned},
        {"SFShort", readNumber<int, InvSFShortFieldGetValue>},
        {"SFUShort", readNumber<int, InvSFUShortFieldGetValue>},
        {"SFBool", readNumber<int, InvSFBoolFieldGetValue>},
        {"SFVec2f", readVector<InvSFVec2fGetValue, 2>},
        {"SFVec3f", readVector<InvSFVec3fGetValue, 3>},
        {"SFVec4f", readVector<InvSFVec4fGetValue, 4>},
        {"SFColor", readVector<InvSFColorGetValue, 3>},
        {"SFRotation", readVector<InvSFRotationGetValue, 4>},
        {"SFPlane", readVector<InvSFPlaneGetValue, 4>},
    };
    for (const auto& reader : readers) {
        if (std::strcmp(reader.type, type) == 0) {
            return reader.read;
        }
    }
    return readNothing;
}

} // namespace

ORVAField::Watch::~Watch()
{
    if (_field) {
        _field->_watch = _outer;
    }
}

ORVAField::ORVAField(QObject* parent)
    : ORVASmallQObject(parent), _flags(NotifyEnabled | Input | Output | WriteThrough | Parameter | Persistent)
{
}

ORVAField::~ORVAField()
{
    for (Watch* watch = _watch; watch; watch = watch->_outer) {
        watch->_field = nullptr;
    }
    releaseFromAll();
    _validator.reset();
    deleteInventorSensor();
    deleteKXSensor();
}

// ---- identity ----

QString ORVAField::getClassName() const
{
    return QString::fromLatin1(metaObject()->className());
}

QString ORVAField::shortClassName() const
{
    QString name = getClassName().mid(4);
    name.chop(5);
    return name;
}

QString ORVAField::nameAndType() const
{
    return objectName() + QLatin1String(" (") + shortClassName() + QLatin1Char(')');
}

QString ORVAField::getType() const
{
    return shortClassName();
}

QString ORVAField::getName() const
{
    return objectName();
}

QString ORVAField::fullName() const
{
    return _owner ? _owner->objectName() + QLatin1Char('.') + objectName() : objectName();
}

QString ORVAField::comment() const
{
    return _comment;
}

void ORVAField::setComment(const QString& comment)
{
    _comment = comment;
}

QString ORVAField::toolTipInfo()
{
    QString text;
    if (!_comment.isEmpty()) {
        text = _comment + QLatin1Char('\n');
    }
    text += shortClassName() + QLatin1Char(' ') + objectName();
    const QString additional = additionalToolTipInfo();
    if (!additional.isNull()) {
        text += QLatin1Char('\n') + additional;
    }
    return text;
}

QString ORVAField::additionalToolTipInfo()
{
    return QString();
}

QString ORVAField::infoString()
{
    return QStringLiteral("%1 %2.%3 value: %4")
        .arg(
            getClassName(), _owner ? _owner->fullName() : QStringLiteral("<null>"), objectName(),
            has(Secret) ? QStringLiteral("***") : stringValue());
}

ORVAFieldOwner* ORVAField::owner() const
{
    return _owner;
}

void ORVAField::setOwner(ORVAFieldOwner* owner)
{
    _owner = owner;
}

// ---- flags ----

bool ORVAField::isInput() const
{
    return has(Input);
}

bool ORVAField::isOutput() const
{
    return has(Output);
}

bool ORVAField::isInOut() const
{
    return has(Input) && has(Output);
}

void ORVAField::setInput()
{
    mark(Input, true);
    mark(Output, false);
}

void ORVAField::setOnlySource()
{
    mark(OnlySource, true);
}

void ORVAField::setOutput()
{
    mark(Input, false);
    mark(Output, true);
}

void ORVAField::setInOut()
{
    mark(Input, true);
    mark(Output, true);
}

bool ORVAField::isProxy() const
{
    return has(Proxy);
}

void ORVAField::setProxy(bool flag)
{
    mark(Proxy, flag);
}

bool ORVAField::isHidden() const
{
    return has(Hidden);
}

void ORVAField::setHidden(bool flag)
{
    mark(Hidden, flag);
}

bool ORVAField::isInterfaceField() const
{
    return has(Interface);
}

void ORVAField::setInterfaceField(bool flag)
{
    mark(Interface, flag);
}

bool ORVAField::isParameterField() const
{
    return has(Parameter);
}

void ORVAField::setParameterField(bool flag)
{
    mark(Parameter, flag);
}

bool ORVAField::isValueUndoable() const
{
    return has(ValueUndoable);
}

void ORVAField::setValueUndoable(bool flag)
{
    mark(ValueUndoable, flag);
}

bool ORVAField::isPersistent() const
{
    return has(Persistent);
}

void ORVAField::setPersistent(bool flag)
{
    mark(Persistent, flag);
    mark(PersistentOnRequest, flag);
}

void ORVAField::setSecret(bool flag)
{
    mark(Secret, flag);
}

bool ORVAField::isSecret() const
{
    return has(Secret);
}

bool ORVAField::needsToBeStored()
{
    return has(Persistent) && (!has(Secret) || has(PersistentOnRequest));
}

void ORVAField::setMovedByScene()
{
    _givenText = std::make_shared<QString>();
    acceptMoves();
}

void ORVAField::acceptMoves()
{
    if (_givenText) {
        *_givenText = stringValue();
    }
}

const QString* ORVAField::givenText() const
{
    static const QString nothing;
    return _connectedField ? &nothing : _givenText.get();
}

void ORVAField::setChangedFromGUI(bool flag)
{
    mark(ChangedFromGUI, flag);
}

bool ORVAField::isChangedFromGUI() const
{
    return has(ChangedFromGUI);
}

void ORVAField::enableNotify(bool flag)
{
    mark(NotifyEnabled, flag);
}

// ---- the value and the wrapped field ----

QString ORVAField::stringValue()
{
    updateValue();
    return internalStringValue();
}

QString ORVAField::constStringValue()
{
    return stringValue();
}

QString ORVAField::internalStringValue()
{
    return QLatin1String("");
}

void ORVAField::setStringValue(const QString&) {}

void ORVAField::takeNumbers(const double*, int) {}

QString ORVAField::valueKey()
{
    return stringValue();
}

void ORVAField::setInventorField(SoField* field)
{
    _wrappedField = field;
    _readInventorNumbers = nullptr;
    mark(WrapsInventor, true);
    mark(WrapsKX, false);
}

SoField* ORVAField::inventorField() const
{
    return has(WrapsInventor) ? static_cast<SoField*>(_wrappedField) : nullptr;
}

bool ORVAField::isInventorField() const
{
    return has(WrapsInventor);
}

void ORVAField::setKXField(void* field)
{
    _wrappedField = field;
    mark(WrapsKX, true);
    mark(WrapsInventor, false);
}

void* ORVAField::KXField() const
{
    return has(WrapsKX) ? _wrappedField : nullptr;
}

bool ORVAField::isKXField() const
{
    return has(WrapsKX);
}

void ORVAField::updateValue()
{
    if (has(WrapsKX)) {
        getValueFromKX();
    } else if (has(WrapsInventor)) {
        getValueFromInventor();
    }
    mark(SetQuietly, false);
}

void ORVAField::updateBeforeWriting()
{
    if (has(WriteThrough) && has(NotifyEnabled) && !has(SetQuietly)) {
        updateValue();
    }
}

void ORVAField::getValueFromKX()
{
    double numbers[4];
    const int count = has(TakesNumbers) ? KXFieldGetNumbers(_wrappedField, numbers, 4) : 0;
    if (count > 0) {
        takeNumbers(numbers, count);
        mark(NotifyEnabled, true);
    } else {
        pullText(KXFieldGetValue);
    }
}

void ORVAField::getValueFromInventor()
{
    if (!has(TakesNumbers)) {
        pullText(InvFieldGetValue);
        return;
    }
    if (!_readInventorNumbers) {
        _readInventorNumbers = inventorNumberReader(InvFieldGetType(_wrappedField));
    }
    double numbers[4];
    if (const int count = _readInventorNumbers(_wrappedField, numbers)) {
        takeNumbers(numbers, count);
        mark(NotifyEnabled, true);
    } else {
        pullText(InvFieldGetValue);
    }
}

void ORVAField::pullText(int (*read)(void* field, char* buffer, int size))
{
    // The scene graph writes a text anew for every call and fills the rest of the buffer with zeros, so the size of the
    // last text is the best guess for the next.
    static char shared[65536];
    std::unique_ptr<char[]> own;
    char* buffer = nullptr;
    int needed = _textSize;
    int size = 0;
    while (needed > size) {
        size = needed;
        if (size > int(sizeof shared)) {
            own.reset(new char[size]);
        }
        buffer = own ? own.get() : shared;
        needed = read(_wrappedField, buffer, size);
    }
    _textSize = std::max(needed, 256);

    mark(NotifyEnabled, false);
    // A field whose kernel module has gone answers 0.
    if (needed > 0) {
        setStringValue(has(Utf8Text) ? QString::fromUtf8(buffer, needed - 1) : QString::fromLatin1(buffer, needed - 1));
    }
    mark(NotifyEnabled, true);
}

QByteArray ORVAField::encodedValue()
{
    return has(Utf8Text) ? internalStringValue().toUtf8() : internalStringValue().toLatin1();
}

void ORVAField::updateKXField()
{
    KXFieldSetValue(_wrappedField, encodedValue().constData());
}

void ORVAField::updateInventorField()
{
    InvFieldSetValue(_wrappedField, encodedValue().constData());
}

// An engine output is no field, though it is wrapped like one.

bool ORVAField::isIgnored() const
{
    return has(WrapsInventor) && !has(EngineOutput) && InvFieldIsIgnored(_wrappedField);
}

void ORVAField::setIgnored(bool flag)
{
    if (has(WrapsInventor) && !has(EngineOutput)) {
        InvFieldSetIgnored(_wrappedField, flag);
    }
}

// ---- sensors on the wrapped field ----

int ORVAField::priority() const
{
    return _priority;
}

void ORVAField::setPriority(int aPriority)
{
    if (aPriority == _priority) {
        return;
    }
    _priority = static_cast<qint16>(aPriority);
    if (inventorSensor()) {
        InvFieldSensorSetPriority(_sensor, _priority);
    }
}

void* ORVAField::inventorSensor() const
{
    return has(WrapsInventor) ? _sensor : nullptr;
}

void* ORVAField::KXSensor() const
{
    return has(WrapsKX) ? _sensor : nullptr;
}

void ORVAField::createInventorSensor()
{
    if (!_sensor) {
        _sensor = InvCreateFieldSensor(this, inventorFieldChangedCB, _priority);
    }
}

void ORVAField::createKXSensor()
{
    if (!_sensor) {
        _sensor = KXCreateFieldSensor(this, KXFieldChangedCB);
    }
}

void ORVAField::deleteInventorSensor()
{
    if (inventorSensor()) {
        InvDeleteFieldSensor(std::exchange(_sensor, nullptr));
    }
}

void ORVAField::deleteKXSensor()
{
    if (KXSensor()) {
        KXDeleteFieldSensor(std::exchange(_sensor, nullptr));
    }
}

void ORVAField::attachSensor()
{
    if (has(WrapsInventor) && !has(EngineOutput)) {
        createInventorSensor();
        InvFieldSensorAttach(_sensor, _wrappedField);
    } else if (has(WrapsKX)) {
        createKXSensor();
        KXFieldSensorAttach(_sensor, _wrappedField);
    }
}

void ORVAField::detachSensor()
{
    if (inventorSensor()) {
        InvFieldSensorDetach(_sensor);
    } else if (KXSensor()) {
        KXFieldSensorDetach(_sensor);
    }
}

void ORVAField::inventorFieldChangedCB(void* user, void*)
{
    static_cast<ORVAField*>(user)->inventorFieldChanged();
}

void ORVAField::KXFieldChangedCB(void* user, void*)
{
    static_cast<ORVAField*>(user)->KXFieldChanged();
}

void ORVAField::inventorFieldChanged()
{
    // With priority 0 the sensor fires inside the change, where the re-entry flags still hold.
    if (_priority == 0) {
        wrappedFieldChanged();
        return;
    }
    const Watch watch(this);
    const Change change = lateChange();
    const Change* const outer = std::exchange(_runningChange, &change);
    wrappedFieldChanged();
    if (watch.alive()) {
        _runningChange = outer;
    }
}

void ORVAField::KXFieldChanged()
{
    wrappedFieldChanged();
}

void ORVAField::wrappedFieldChanged()
{
    const Watch watch(this);
    mark(WriteThrough, false);
    touch();
    if (watch.alive()) {
        mark(WriteThrough, true);
    }
}

// ---- notification ----

void ORVAField::touch()
{
    if (has(NotifyEnabled)) {
        updateBeforeWriting();
        notify();
    }
}

void ORVAField::notify()
{
    mark(SetQuietly, !has(NotifyEnabled));
    if (!has(NotifyEnabled)) {
        return;
    }
    // Only this one notification stays out of the wrapped field: what observers now store must reach it.
    const bool writeThrough = has(WriteThrough);
    mark(WriteThrough, true);
    // The scene graph's own changes aren't written through, and come to an interface as copies.
    if (_givenText && writeThrough && !_runningChange) {
        *_givenText = internalStringValue();
    }
    if (writeThrough && (has(WrapsInventor) || has(WrapsKX))) {
        const bool sensorReports = _observerCount > 0;
        const Watch watch(this);
        if (has(WrapsInventor)) {
            updateInventorField();
        } else {
            updateKXField();
        }
        if (sensorReports || !watch.alive()) {
            return;
        }
    }
    emitValueChanged();
}

void ORVAField::emitValueChanged()
{
    const Watch watch(this);
    const bool outermost = !has(Notifying);
    mark(Notifying, true);
    // By index: observers may add others, which are told as well.
    for (size_t i = 0; i < _observers.size(); ++i) {
        const Observer observer = _observers[i];
        if (!observer.callback) {
            continue;
        }
        observer.callback(observer.user, this);
        if (!watch.alive()) {
            return;
        }
    }
    if (outermost && has(ObserversRemoved)) {
        const auto isRemoved = [](const Observer& observer) { return !observer.callback; };
        _observers.erase(std::remove_if(_observers.begin(), _observers.end(), isRemoved), _observers.end());
        mark(ObserversRemoved, false);
    }
    if (has(ChangedFromGUI)) {
        ORVAFieldMonitor* const monitor = ORVAFieldMonitor::self();
        if (monitor && monitor->fieldChangedFromGUICount() > 0) {
            monitor->emitFieldChangedFromGUI(this);
        }
        if (!watch.alive()) {
            return;
        }
        mark(ChangedFromGUI, false);
    }
    mark(Notifying, !outermost);
}

void ORVAField::addObserver(void* listener, ORVAFieldNotifyCB* functionToCall)
{
    _observers.push_back({functionToCall, listener});
    if (++_observerCount == 1) {
        attachSensor();
    }
}

void ORVAField::removeObserver(void* listener)
{
    const auto entry = std::find_if(_observers.begin(), _observers.end(), [listener](const Observer& observer) {
        return observer.callback && observer.user == listener;
    });
    if (entry == _observers.end()) {
        return;
    }
    if (has(Notifying)) {
        *entry = Observer{nullptr, nullptr};
        mark(ObserversRemoved, true);
    } else {
        _observers.erase(entry);
    }
    if (--_observerCount == 0) {
        detachSensor();
    }
}

void ORVAField::emitMinMaxValueChanged()
{
    emit minMaxValueChanged(this);
}

// ---- validator ----

ORVAFieldValidator* ORVAField::validator()
{
    return _validator.get();
}

void ORVAField::removeValidator()
{
    _validator.reset();
}

void ORVAField::setValidator(ORVAFieldValidator* val)
{
    removeValidator();
    if (!val) {
        return;
    }
    // Another parent would delete it a second time.
    val->setParent(this);
    _validator.reset(val);
    val->setField(this);
    val->validate();
}

#include "moc_ORVAField.cpp"
