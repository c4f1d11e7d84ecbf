#include "TagwoodUIDGenerator.h"

#include "TagwoodException.h"

#include <chrono>
#include <ctime>
#include <memory>
#include <thread>

#include <ifaddrs.h>
#include <net/if.h>
#include <net/if_arp.h>
#include <netpacket/packet.h>
#include <unistd.h>

namespace Tagwood_Utils {

namespace {

const size_t maximalLength = 64;
const size_t timeLength = 19;

int64_t millisecondsNow()
{
    using namespace std::chrono;
    return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

/// One number for adapter and process with at most that many digits: the process whole, as much of the adapter as fits.
std::string shortOrigin(const std::string& adapter, unsigned long process, size_t digits)
{
    const size_t processDigits = 7; // the largest number of a process is 4194304
    if (digits < processDigits) {
        throw Tagwood::Exception("UIDGenerator::initialize", "UID ROOT TOO LONG");
    }
    uint64_t hash = 14695981039346656037u; // FNV-1a
    for (char c : adapter) {
        hash = (hash ^ uint8_t(c)) * 1099511628211u;
    }
    uint64_t range = 1;
    for (size_t digit = processDigits; digit < std::min<size_t>(digits, 19); ++digit) {
        range *= 10;
    }
    return std::to_string(hash % range * 10000000 + process);
}
} // namespace

bool UIDGenerator::_initialized = false;
std::string UIDGenerator::_prefix;
CriticalSection UIDGenerator::_lock;
int64_t UIDGenerator::_lastTime = 0;
int UIDGenerator::_counter = 0;

void UIDGenerator::initialize(std::string root, std::string firstQualifier, std::string secondQualifier)
{
    if (_initialized) {
        throw Tagwood::Exception("UIDGenerator::initialize", "INITIALIZED TWICE");
    }
    const std::string adapter = getMac();
    const unsigned long process = getProcID();
    const std::string start = root + '.' + firstQualifier + '.';
    const std::string middle = '.' + secondQualifier + '.';
    _prefix = start + adapter + middle + std::to_string(process) + '.';
    if (_prefix.size() + timeLength > maximalLength) {
        const size_t taken = start.size() + middle.size() + timeLength;
        _prefix = start + shortOrigin(adapter, process, taken < maximalLength ? maximalLength - taken : 0) + middle;
    }
    thread_initcriticalsection(_lock);
    _initialized = true;
}

std::string UIDGenerator::uid()
{
    if (!_initialized) {
        throw Tagwood::Exception("UIDGenerator::uid", "NOT INITIALIZED");
    }
    return _prefix + getTimeStr();
}

std::string UIDGenerator::getTimeStr()
{
    int64_t time = 0;
    int counter = 0;
    {
        const thread_scoped_criticalsection lock(_lock);
        int64_t now = millisecondsNow();
        if (now <= _lastTime && ++_counter > 99) {
            while (now == _lastTime) {
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
                now = millisecondsNow();
            }
            // A clock that was set back counts on from where it was.
            now = std::max(now, _lastTime + 1);
        }
        if (now > _lastTime) {
            _lastTime = now;
            _counter = 0;
        }
        time = _lastTime;
        counter = _counter;
    }
    const time_t seconds = time_t(time / 1000);
    tm utc;
    gmtime_r(&seconds, &utc);
    char text[64];
    snprintf(
        text, sizeof text, "%04d%02d%02d%02d%02d%02d%03d%02d", utc.tm_year + 1900, utc.tm_mon + 1, utc.tm_mday,
        utc.tm_hour, utc.tm_min, utc.tm_sec, int(time % 1000), counter);
    return text;
}

std::string UIDGenerator::getMac()
{
    ifaddrs* list = nullptr;
    if (getifaddrs(&list) != 0) {
        throw Tagwood::Exception("Tagwood_UIDGenerator::getMac", "CANNOT GET MAC");
    }
    const std::unique_ptr<ifaddrs, void (*)(ifaddrs*)> owner(list, freeifaddrs);

    // The first one by number, since the list has no order.
    const sockaddr_ll* first = nullptr;
    for (const ifaddrs* entry = list; entry; entry = entry->ifa_next) {
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_PACKET) {
            continue;
        }
        const sockaddr_ll* adapter = reinterpret_cast<const sockaddr_ll*>(entry->ifa_addr);
        if (adapter->sll_hatype == ARPHRD_ETHER && (!first || adapter->sll_ifindex < first->sll_ifindex)) {
            first = adapter;
        }
    }
    if (!first) {
        throw Tagwood::Exception("Tagwood_UIDGenerator::getMac", "CANNOT GET MAC");
    }

    uint32_t parts[2] = {0, 0};
    for (int i = 0; i < 8; ++i) {
        parts[i / 4] = parts[i / 4] << 8 | (i < first->sll_halen ? first->sll_addr[i] : 0);
    }
    return std::to_string(parts[0]) + '.' + std::to_string(parts[1]);
}

unsigned long UIDGenerator::getProcID()
{
    return static_cast<unsigned long>(getpid());
}
} // namespace Tagwood_Utils
