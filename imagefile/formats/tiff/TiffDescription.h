#pragma once

#include <string>
#include <vector>

/// What microscopy programs tell in the description of the first page: in lines such as "images=5", or in XML where it
/// is SizeZ="5".
class TiffDescription
{
public:
    /// Slices that were taken at several times and in several channels.
    struct Stack
    {
        int slices = 1;
        int times = 1;
        int channels = 1;
        /// Where each slice lies in the file, first all of the first time, then all times of the first channel. Empty
        /// when that isn't told, or when the file has other pages.
        std::vector<int> pages;
    };

    explicit TiffDescription(const std::string& text) : _text('\n' + text.substr(0, text.find("</Pixels>"))) {}

    /// 0 when it isn't told.
    double number(const std::string& name) const { return numberIn(_text, name); }
    /// That unit in mm.
    double unit(const std::string& name, double absent) const;
    /// For a file of so many pages, each with so many samples a pixel.
    Stack stack(int numPages, int samples) const;

private:
    static std::string valueIn(const std::string& text, const std::string& name);
    static double numberIn(const std::string& text, const std::string& name);

    std::string _text;
};
