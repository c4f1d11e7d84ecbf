/*
 * Declares a module that is operated through its fields: limits, switches for single tests,
 * triggers, result texts and counters are fields, and the getters hand out references to them. The
 * private methods that work on one module take it together with a Tally by reference, so a caller
 * can carry one Tally through several calls. Findings are held in two TestInfos members, and two
 * flags carry the state of a run from one method to another. The field pointers have no
 * initializers, so the constructor must set them before a getter is called.
 */
#pragma once

#include "kxBaseTester.h"
#include "kxModuleCollector.h"

#include <array>

namespace kx {

// Declarations are enough for a reference parameter and a return type. TestOrder must be complete
// wherever _makeOrder() is defined or called.
class ErrorCollector;
struct TestOrder;

/// Collects new instances of other modules, has the general tests applied to each in a child process, and shows what
/// they find.
///
/// A run lies inside the notification of "startTesting". While it lasts, nothing is collected or reset.
class KXDIAGNOSIS_EXPORT Tester : public BaseOp
{
    KX_CLASS(Tester, BaseOp)
public:
    Tester();

    void handleNotification(Field* field) override;
    void activateAttachments() override;

    // The getters are const but return writable references, so even a const Tester lets its
    // callers set fields. The pointers are dereferenced without a check.
    StringField& getStatusFld() const { return *_status; }
    ProgressField& getProgressBarFld() const { return *_testedPercentage; }
    NotifyField& getConnectFld() const { return *_moduleConnection; }
    NotifyField& getGetConnectedModulesFld() const { return *_getConnectedModules; }
    NotifyField& getGetRuntimeModulesFld() const { return *_getRuntimeModules; }
    NotifyField& getGetInstantiatedModulesFld() const { return *_getInstantiatedModules; }
    IntField& getImgSizeLimitFld() const { return *_imgSizeLimit; }
    IntField& getSecsTotalFld() const { return *_secsTotal; }
    IntField& getMsecsPerModuleFld() const { return *_mSecsPerModule; }
    IntField& getMsecsPerTestFld() const { return *_mSecsPerTest; }
    BoolField& getTryMemoryLeakDetectionFld() const { return *_tryMemoryLeakDetection; }
    NotifyField& getTestFld() const { return *_startTesting; }
    NotifyField& getStopFld() const { return *_stopTesting; }
    StringField& getDoNotTestFld() const { return *_doNotTest; }
    StringField& getModuleViewFld() const { return *_moduleView; }
    NotifyField& getResetTestsFld() const { return *_reset; }
    StringField& getInfoViewFld() const { return *_infoView; }
    StringField& getReportViewFld() const { return *_reportView; }
    // The position in _counters is fixed for each kind of finding, from 0 for fatal ones to 7 for
    // timeouts. Code that fills the array must keep this order, or a count appears under another
    // kind.
    IntField& getFatalInfosFld() const { return *_counters[0]; }
    IntField& getInformationInfosFld() const { return *_counters[1]; }
    IntField& getWarningInfosFld() const { return *_counters[2]; }
    IntField& getHintInfosFld() const { return *_counters[3]; }
    IntField& getNoticeInfosFld() const { return *_counters[4]; }
    IntField& getTestErrorInfosFld() const { return *_counters[5]; }
    IntField& getTestWarningInfosFld() const { return *_counters[6]; }
    IntField& getTimeoutInfosFld() const { return *_counters[7]; }
    NotifyField& getEnableAllTestsFld() const { return *_enableAllTests; }
    NotifyField& getDisableAllTestsFld() const { return *_disableAllTests; }
    NotifyField& getEnableStabilityTestsFld() const { return *_enableStabilityTests; }
    NotifyField& getEnableStandardComplianceTestsFld() const { return *_enableStandardComplianceTests; }
    // Switches are found by position too, from 0 to 13. A further one needs a larger _switches
    // array as well as a getter, since operator[] does not check the index.
    BoolField& getTestFieldTypesFld() const { return *_switches[0]; }
    BoolField& getTestFieldReferencesFld() const { return *_switches[1]; }
    BoolField& getTestFieldStylesFld() const { return *_switches[2]; }
    BoolField& getTestFieldNamesFld() const { return *_switches[3]; }
    BoolField& getTestPageExtentsFld() const { return *_switches[4]; }
    BoolField& getTestNewDeleteFld() const { return *_switches[5]; }
    BoolField& getTestInstantiationFld() const { return *_switches[6]; }
    BoolField& getTestFieldTouchesFld() const { return *_switches[7]; }
    BoolField& getTestMultiInImagesFld() const { return *_switches[8]; }
    BoolField& getRunMultiInImagesFieldTouchesFld() const { return *_switches[9]; }
    BoolField& getRunMultiInImagesDataRequestsFld() const { return *_switches[10]; }
    BoolField& getTestBaseInputsWOTouchFld() const { return *_switches[11]; }
    BoolField& getTestBaseInputsWTouchFld() const { return *_switches[12]; }
    BoolField& getTestArbitraryFieldValuesFld() const { return *_switches[13]; }

    /// The findings of the last run, one by one.
    const TestInfos& getInfos() const { return _infos; }

private:
    // Returned by _applyGeneralTests() apart from the findings, which travel through its reference
    // parameters.
    enum class Outcome { Complete, TimedOut, Failed, Stopped };
    // Left incomplete, which is enough for passing it by reference. Its members can change without
    // touching this header.
    struct Tally;

    // Four bools in a row: the compiler does not notice if two of them are swapped in a call.
    void _activateTests(bool all, bool none, bool stability, bool compliance);
    void _updateViews();
    void _resetTests();
    bool _isBreaked();
    // Static, so that it fits a plain function pointer. The Tester comes in as an untyped pointer
    // and has to be cast back.
    static void _statusUpdateCB(void* tester, const char* text);
    TestOrder _makeOrder() const;
    Outcome _applyGeneralTests(BaseOp& module, TestInfos& infos, ErrorCollector& errors, Tally& tally);
    void _test(BaseOp& module, Tally& tally);
    void _applyTests();

    ModuleCollector _collector;
    BaseTester _timer;
    // Of the two lists, getInfos() hands out this one, by reference: a caller that needs the
    // findings for longer must copy them.
    TestInfos _infos;
    TestInfos _report;
    // Both flags are plain bools, not atomics, so sharing them between threads would need a lock.
    bool _isStopped = false;
    bool _isRunning = false;

    StringField* _status;
    ProgressField* _testedPercentage;
    NotifyField* _moduleConnection;
    NotifyField* _getConnectedModules;
    NotifyField* _getRuntimeModules;
    NotifyField* _getInstantiatedModules;
    IntField* _imgSizeLimit;
    IntField* _secsTotal;
    IntField* _mSecsPerModule;
    IntField* _mSecsPerTest;
    BoolField* _tryMemoryLeakDetection;
    NotifyField* _startTesting;
    NotifyField* _stopTesting;
    StringField* _doNotTest;
    StringField* _moduleView;
    NotifyField* _reset;
    StringField* _infoView;
    StringField* _reportView;
    std::array<IntField*, 8> _counters;
    NotifyField* _enableAllTests;
    NotifyField* _disableAllTests;
    NotifyField* _enableStabilityTests;
    NotifyField* _enableStandardComplianceTests;
    std::array<BoolField*, 14> _switches;
};

} // namespace kx
