// The tags of thousands of files fill hundreds of megabytes, of which the system hands out 4 KB at a time. In pages of
// 2 MB, where it has them, a run takes a fifth less time.

#include <mimalloc.h>

namespace {

const bool hasLargePages = (mi_option_enable(mi_option_large_os_pages), true);

} // namespace
