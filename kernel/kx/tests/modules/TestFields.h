#pragma once

#include "kxBaseOp.h"

namespace kx {

/// One field of every kind, named after it. Counts in "numNotifications" how often it was told of a change.
class TestFields : public BaseOp
{
    KX_CLASS(TestFields, BaseOp)
public:
    TestFields();

protected:
    void handleNotification(Field* field) override;

private:
    IntField* _numNotifications;
};

/// An object with a state, as fields hand it around.
class TestObject : public Base
{
    KX_CLASS(TestObject, Base)
public:
    char* getPersistentState() const override;
    void setPersistentState(const char* state) override { _state = state ? state : ""; }
    void clearPersistentState(char* state) const override;

private:
    std::string _state = "new";
};

/// Object fields: "outObject" and "OutObject" hold one of its own each, "inObject" takes one.
class TestObjects : public BaseOp
{
    KX_CLASS(TestObjects, BaseOp)
public:
    TestObjects();

private:
    TestObject _lower, _upper;
};

/// Cannot be created.
class TestFailure : public BaseOp
{
    KX_CLASS(TestFailure, BaseOp)
public:
    TestFailure();
};

/// Works for "seconds" when "start" is touched, unless the user stops it, and says in "status" how it ended.
class TestSlow : public BaseOp
{
    KX_CLASS(TestSlow, BaseOp)
public:
    TestSlow();

protected:
    void handleNotification(Field* field) override;

private:
    FloatField* _seconds;
    NotifyField* _start;
    NotifyField* _other;
    ProgressField* _progress;
    StringField* _status;
};

} // namespace kx
