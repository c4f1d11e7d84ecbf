#pragma once

#include "KXExport.h"
#include "kxMath.h"
#include "kxSubImgBox.h"

#include <string>
#include <string_view>
#include <vector>

namespace kx {

/// Values as texts that read back to the same value, the same in every locale: numbers separated by blanks.
class KX_EXPORT StringConversion
{
public:
    /// Texts that cross library borders; both take null.
    static char* newString(const char* text);
    static void deleteString(char* text);

    static std::string writeToStdString(float value);
    static std::string writeToStdString(double value);
    static std::string writeToStdString(long double value);
    static std::string writeToStdString(int value) { return writeToStdString(KXint64(value)); }
    static std::string writeToStdString(unsigned int value) { return writeToStdString(KXuint64(value)); }
    static std::string writeToStdString(long value) { return writeToStdString(KXint64(value)); }
    static std::string writeToStdString(unsigned long value) { return writeToStdString(KXuint64(value)); }
    static std::string writeToStdString(KXint64 value);
    static std::string writeToStdString(KXuint64 value);
    template <int Count> static std::string writeToStdString(const NumberVector<Count>& value)
    {
        return writeNumbers(value.data(), Count);
    }
    template <int Size> static std::string writeToStdString(const SquareMatrix<Size>& value)
    {
        return writeNumbers(value.data(), Size * Size);
    }
    static std::string writeToStdString(const ImageVector& value);
    static std::string writeToStdString(const SubImgBox& value);
    static std::string writeToStdString(const SubImgBoxf& value);

    /// False, and the value unchanged, when the text is not exactly such a value.
    static bool readFromString(const char* text, double& value);
    static bool readFromString(const char* text, long double& value);
    static bool readFromString(const char* text, long& value);
    static bool readFromString(const char* text, unsigned long& value);
    static bool readFromString(const char* text, KXint64& value);
    static bool readFromString(const char* text, KXuint64& value);
    template <int Count> static bool readFromString(const char* text, NumberVector<Count>& value)
    {
        return readNumbers(text, value.data(), Count);
    }
    template <int Size> static bool readFromString(const char* text, SquareMatrix<Size>& value)
    {
        return readNumbers(text, value.data(), Size * Size);
    }
    static bool readFromString(const char* text, ImageVector& value);
    static bool readFromString(const char* text, SubImgBox& value);
    static bool readFromString(const char* text, SubImgBoxf& value);

    /// The numbers at the start of a text, as typed by people: up to the first word that is none. Integers that are
    /// written as decimals are cut, numbers too large for the type become its limit.
    static std::vector<double> readDoubles(std::string_view text);
    static std::vector<KXint64> readIntegers(std::string_view text);

private:
    static std::string writeNumbers(const double* numbers, size_t count);
    static bool readNumbers(const char* text, double* numbers, size_t count);
};

} // namespace kx
