// Prints panoramas on a DNP DS620, and tells its paper. The booth starts it once for each operation.
#include "dyesub_backend/panorama_tool.h"

#include <limits>
#include <malloc.h>

int main(int count, char **arguments) {
    // Fresh memory from the system costs more time than the pixels that go into it, so what was freed is kept.
    mallopt(M_MMAP_MAX, 0);
    mallopt(M_TRIM_THRESHOLD, std::numeric_limits<int>::max());
    return dyesub::run_tool(std::vector<const char *>(arguments + 1, arguments + count), {});
}
