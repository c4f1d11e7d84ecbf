#pragma once

#include "TagwoodWriter.h"

namespace Tagwood {

/// Writes a message as indented text for people: a line for each tag and each value.
class TAGWOOD_EXPORT Dump : public Writer
{
public:
    explicit Dump(boost::shared_ptr<Dict> dict);

    /// Into the parameters' file.
    virtual void write(boost::shared_ptr<IOParameter> parameters, boost::shared_ptr<Message> message);

private:
    void Write(std::ostream& stream, boost::shared_ptr<const Tree> tree, unsigned int level);
    static std::string indentstr(unsigned int level);
};
} // namespace Tagwood
