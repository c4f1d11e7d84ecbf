/*
 * Checks that an uncaught ORVAException is reported once, either when the list is printed or when
 * the program ends. Throwing copies the exception, so the tests follow what becomes of such copies
 * in the shared list behind printUncaughtExceptions().
 */
#include "kxErrorOutput.h"
#include "ORVABasics.h"
#include "ORVADiagnosis.h"
#include "ORVAException.h"

#include <gtest/gtest.h>
#include <stdexcept>
#include <thread>

TEST(ORVAException, DescribesItselfAndEqualsItsCopies)
{
    const ORVAException exception(QStringLiteral("bad index"), QStringLiteral("MyDialog::apply"));
    ORVAException other(QStringLiteral("x"), QStringLiteral("y"));
    EXPECT_EQ(exception.toString(), QStringLiteral("ORVAException: bad index (in MyDialog::apply)"));
    EXPECT_FALSE(exception == other);
    other = exception;
    EXPECT_TRUE(exception == other);
    // Empties the shared list, so that neither exception is counted by the next test.
    ORVAUncaughtExceptionsList::self().printUncaughtExceptions();
}

TEST(ORVAException, StaysListedUntilACopyIsCaught)
{
    kx::KXErrorOutput.sendMessagesToCout(false);
    orvaInitGlobalDebug();
    ORVADiagnosis::init();
    for (const char* text : {"handled", "forgotten"}) {
        try {
            const ORVAException original(QString::fromLatin1(text), QStringLiteral("test"));
            throw original;
        } catch (ORVAException& exception) {
            if (exception.message() == QStringLiteral("handled")) {
                // This is the thrown copy; the original is already destroyed.
                exception.caught();
            }
        }
    }
    ORVAUncaughtExceptionsList::self().printUncaughtExceptions();
    // The first call has taken "forgotten" off the list, so this one must add nothing: one
    // message, not two.
    ORVAUncaughtExceptionsList::self().printUncaughtExceptions();
    const QStringList messages = ORVADiagnosis::self()->messages();
    ASSERT_EQ(messages.size(), 1);
    EXPECT_TRUE(messages[0].contains(QStringLiteral("forgotten")));
    ORVADiagnosis::cleanup();
    orvaCleanupGlobalDebug();
}

TEST(ORVAExceptionDeathTest, LeavesATraceWhenTheProgramEnds)
{
    // exit() runs while the temporary still lives and caught() has not been called.
    EXPECT_EXIT(
        (ORVAException(QStringLiteral("left"), QStringLiteral("x")), exit(3)), testing::ExitedWithCode(3),
        "ORVAError: left");
    // An exception that leaves a thread function ends the whole process.
    EXPECT_DEATH(
        std::thread([] { throw std::runtime_error("out of range"); }).join(),
        "ORVAFatalError: Unexpected exception occured:.*out of range");
}
