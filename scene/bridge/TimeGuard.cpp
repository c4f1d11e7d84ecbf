#include "SceneGuards.h"

#include <Inventor/engines/SoFieldConverter.h>
#include <Inventor/engines/SoSubEngine.h>
#include <Inventor/fields/SoMFString.h>
#include <Inventor/fields/SoMFTime.h>
#include <Inventor/fields/SoSFString.h>
#include <Inventor/fields/SoSFTime.h>
#include <Inventor/SoDB.h>

#include <cassert>
#include <initializer_list>

/// Stands between a field with times and one with texts. The scene graph's own one asks for the day of any time.
class TimeText : public SoFieldConverter
{
    SO_ENGINE_HEADER(TimeText);

public:
    static void initClass();
    TimeText();

    /// Asked with the type when it is connected, and without one afterwards.
    SoField* getInput(SoType type) override
    {
        _isList = _isList || type == SoMFTime::getClassTypeId();
        return _isList ? static_cast<SoField*>(&times) : &time;
    }
    SoEngineOutput* getOutput(SoType) override { return &texts; }

    SoSFTime time;
    SoMFTime times;
    SoEngineOutput texts;

private:
    void evaluate() override;

    bool _isList = false;
};

SO_ENGINE_SOURCE(TimeText);

void TimeText::initClass()
{
    // It works only between two fields, so it has a name that no file can hold.
    classTypeId = SoType::createType(SoFieldConverter::getClassTypeId(), "time as text", createInstance);
}

TimeText::TimeText()
{
    SO_ENGINE_CONSTRUCTOR(TimeText);
    SO_ENGINE_ADD_INPUT(time, (SbTime::zero()));
    SO_ENGINE_ADD_INPUT(times, (SbTime::zero()));
    SO_ENGINE_ADD_OUTPUT(texts, SoMFString);
}

void TimeText::evaluate()
{
    // Short times are durations, others say when.
    constexpr double year = 365.0 * 24 * 60 * 60;
    constexpr double endOfCalendar = 2e9 * year;
    SoMFString all;
    all.setNum(_isList ? times.getNum() : 1);
    for (int i = 0; i < all.getNum(); ++i) {
        const SbTime one = _isList ? times[i] : time.getValue();
        const bool isDate = one.getValue() >= year && one.getValue() < endOfCalendar;
        all.set1Value(i, isDate ? one.formatDate() : SbString().sprintf("%.3f", one.getValue()));
    }
    for (int i = 0; i < texts.getNumConnections(); ++i) {
        if (texts[i]->isOfType(SoMFString::getClassTypeId())) {
            texts[i]->copyFrom(all);
        } else if (all.getNum() > 0) {
            static_cast<SoSFString*>(texts[i])->setValue(all[0]);
        }
    }
}

void guardTimes()
{
    if (TimeText::getClassTypeId().isBad()) {
        TimeText::initClass();
    }
    for (const SoType time : {SoSFTime::getClassTypeId(), SoMFTime::getClassTypeId()}) {
        for (const SoType text : {SoSFString::getClassTypeId(), SoMFString::getClassTypeId()}) {
            SoDB::addConverter(time, text, TimeText::getClassTypeId());
        }
    }
}
