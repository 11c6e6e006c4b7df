// Prints panoramas on a DNP DS620, and tells its paper. The booth starts it once for each operation.
#include "dyesub_backend/panorama_tool.h"

int main(int count, char **arguments) {
    return dyesub::run_tool(std::vector<const char *>(arguments + 1, arguments + count), {});
}
