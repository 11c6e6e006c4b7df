/*
 * Loads the dye factors from a CSV file and finds those for a distance. The constructor keeps the
 * REC lines in file order, and the lookup takes a record as it is, without blending neighbours, so
 * positions must rise from line to line.
 */
#include "dyesub_backend/seam_table.h"

#include <algorithm>
#include <fstream>
#include <sstream>
#include <stdexcept>

namespace dyesub {

SeamTable::SeamTable(const std::string &folder) {
    const std::string name = "LUTData_0010.csv";
    const auto refuse = [&] { throw std::runtime_error("Failed to load panorama LUT file (" + name + ")"); };
    constexpr size_t most_lines = 64, fewest_records = 20;

    // A file that can't be opened yields no lines and is refused for its lack of records.
    std::ifstream file(folder + "/" + name);
    std::string line;
    for (size_t i = 0; i < most_lines && std::getline(file, line); ++i) {
        std::ranges::replace(line, ',', ' ');
        std::istringstream words(line);
        std::string kind;
        // Even a blank line refuses the file.
        if (!(words >> kind)) refuse();
        if (kind != "REC") continue;
        Record record{};
        words >> record.position;
        for (double &factor : record.factors)
            words >> factor;
        if (!words) refuse();
        records_.push_back(record);
    }
    if (records_.size() < fewest_records) refuse();
}

// With positions 0 and 8 in a row, distance 7 takes the first and 8 the second. From the last
// position on, the last record holds.
const SeamTable::Record &SeamTable::at(int distance) const {
    for (size_t i = 0; i + 1 < records_.size(); ++i)
        if (records_[i].position <= distance && distance < records_[i + 1].position) return records_[i];
    return records_.back();
}

} // namespace dyesub
