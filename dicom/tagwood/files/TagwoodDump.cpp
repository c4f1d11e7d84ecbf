#include "TagwoodDump.h"

#include "TagwoodException.h"
#include "TagwoodUtils.h"

#include <fstream>

namespace Tagwood {

namespace {

TagInfo namedInfo(const Tag& tag, const Dict* dict)
{
    TagInfo info = tag.info();
    if (!info.name().empty()) {
        return info;
    }
    try {
        if (dict) {
            return dict->tagInfo(info.id());
        }
    } catch (const Exception&) {
    }
    info.setName("- non std. tag -");
    return info;
}

std::string valueText(const Tag& tag, uint32_t index)
{
    const Vr vr = tag.info().vr();
    if (tag.isNull(index)) {
        return "NULL";
    }
    if (isType(vr, VRC_STRING)) {
        return '\'' + tag.toString(index) + '\'';
    }
    if (isType(vr, VRC_UINT)) {
        return Tagwood_Utils::toString(tag.toUInt(index));
    }
    if (isType(vr, VRC_INT)) {
        return Tagwood_Utils::toString(tag.toInt(index));
    }
    if (isType(vr, VRC_DOUBLE) && vr != OF) {
        return Tagwood_Utils::toString(tag.toDouble(index));
    }
    return "!";
}
} // namespace

Dump::Dump(boost::shared_ptr<Dict> dict) : Writer(dict) {}

std::string Dump::indentstr(unsigned int level)
{
    return std::string(3 * level, ' ');
}

void Dump::write(boost::shared_ptr<IOParameter> parameters, boost::shared_ptr<Message> message)
{
    std::ofstream stream(parameters->fileName());
    if (!stream) {
        throw Exception("Dump::write", "cannot open " + parameters->fileName());
    }
    stream << "Transfer Syntax: " << dict()->transferSyntaxText(message->syntax()) << ' ' << toString(message->syntax())
           << std::endl;
    stream << "Specific Character Set: " << message->specificCharacterSet() << std::endl;
    const Message& constMessage = *message;
    if (constMessage.tags()) {
        Write(stream, constMessage.tags(), 0);
    }
    stream.close();
    if (!stream) {
        throw Exception("Dump::write", "cannot write " + parameters->fileName());
    }
}

void Dump::Write(std::ostream& stream, boost::shared_ptr<const Tree> tree, unsigned int level)
{
    const std::string inner = indentstr(level + 1);
    const auto tags = tree->getTags(ALL_TAGS);
    for (const auto& entry : *tags) {
        const Tag& tag = *entry.second;
        const TagInfo info = namedInfo(tag, dict().get());
        stream << indentstr(level) << entry.first.toString() << " VR: " << toString(info.vr())
               << " VM: " << toString(info.multiplicity()) << ' ' << info.name() << std::endl;
        if (info.vr() == SQ) {
            for (uint32_t i = 0; i < tag.numberOfSequenceItems(); ++i) {
                stream << inner << "<<< " << i + 1 << std::endl;
                if (!tag.isSequenceItemNull(i)) {
                    Write(stream, tag.sequenceItems()[i], level + 2);
                }
                stream << inner << ">>> " << i + 1 << std::endl;
            }
            continue;
        }
        for (uint32_t i = 0; i < tag.numberOfValues(); ++i) {
            stream << inner << i + 1 << ": " << valueText(tag, i) << std::endl;
        }
    }
}
} // namespace Tagwood
