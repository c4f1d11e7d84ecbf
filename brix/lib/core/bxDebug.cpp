/*
 * Reports failed assertions and OpenGL errors to the log, assertions to the error stream too, and
 * prints timings that callers have added up. bxCheckGLError fetches an error code and bxLogGLError
 * turns such a code into a log line. The former remembers the last result in static variables,
 * which all its callers share.
 */
#include "bxDebug.h"

#include "bxLog.h"

#include <GL/glew.h>
#include <iostream>
#include <utility>

namespace {

std::string describePlace(int line, const char* file)
{
    return " in line " + std::to_string(line) + " in file " + file;
}

std::string describeAssertion(const char* text, int line, const char* file)
{
    return std::string("Assertion failed: ") + text + describePlace(line, file);
}

void reportAssertion(const std::string& message)
{
    bxLogLine(message);
    std::cerr << message << std::endl;
}

} // namespace

bool bxAssertAsk(bool condition, const char* text, int line, const char* file, bool* ignore)
{
    if (condition) {
        return false;
    }
    reportAssertion(describeAssertion(text, line, file));
    std::cerr << "stop execution (Y/N/I) ? " << std::flush;
    const int answer = std::cin.get();
    // Takes the line end behind a one-letter answer, so that the next question doesn't read it. A
    // bare Enter has been taken whole already and, like the end of input, means go on.
    if (answer != '\n') {
        std::cin.get();
    }
    if (ignore && (answer == 'I' || answer == 'i')) {
        *ignore = true;
    }
    return answer == 'Y' || answer == 'y';
}

void bxAssertLog(const char* text, int line, const char* file)
{
    reportAssertion(describeAssertion(text, line, file));
}

void bxAssertExit(int line, const char* file)
{
    reportAssertion("Assertion failed" + describePlace(line, file));
    // Unlike abort, this still destroys static objects, such as the list in
    // bxAutoFreeMemoryList::instance().
    std::exit(3);
}

unsigned bxCheckGLError()
{
    static GLenum last = GL_NO_ERROR;
    static bool hasStopped = false;

    // The previous result moves to before and the new one to last, so that two successive calls
    // can be compared.
    const GLenum before = std::exchange(last, glGetError());
    if (hasStopped) {
        return GL_NO_ERROR;
    }
    if (before == GL_INVALID_OPERATION && last == GL_INVALID_OPERATION) {
        // This call still returns the third result; later ones return GL_NO_ERROR.
        last = glGetError();
        bxLogLine("GLDEBUG: got three GL_INVALID_OPERATION in a row. It is possible that it is already illegal to call "
                  "glGetError().\n Stopping report of glGetError()");
        hasStopped = true;
    }
    return last;
}

bool bxLogGLError(unsigned error, int line, const char* file)
{
    if (error == GL_NO_ERROR) {
        return false;
    }
    char code[32];
    // For example, 1282 becomes "#1282 / 0x502".
    std::snprintf(code, sizeof code, "#%d / 0x%x", int(error), error);
    const char* description = reinterpret_cast<const char*>(gluErrorString(error));
    bxLogLine("GL error: ", code, describePlace(line, file), "\n (", description ? description : "no_description", ")");
    return false;
}

bxGradientTiming& bxGradientTiming::instance()
{
    static bxGradientTiming timing;
    return timing;
}

void bxGradientTiming::print() const
{
    const auto printTime = [](const char* name, double seconds, int numCalls) {
        if (seconds != 0) {
            std::cout << name << ": " << seconds << " (calls " << numCalls << ")\n";
        }
    };
    printTime("gradients_computeGradientImage", computeSeconds, numComputeCalls);
    printTime("gradients_getSubImage", readSeconds, numReadCalls);
    // Above 1 when reading took longer than computing: 3 seconds against 1.5 give 2.
    std::cout << "ratio " << readSeconds / computeSeconds << std::endl;
}
