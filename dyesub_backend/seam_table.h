#pragma once

#include <array>
#include <string>
#include <vector>

namespace dyesub {

// How much dye two panels of a panorama give where they overlap, by the distance to the end of the overlap. The file
// comes with the printer's software, or with this system: see data/README.
class SeamTable {
public:
    explicit SeamTable(const std::string &folder); // throws std::runtime_error

    enum Dye { yellow, magenta, cyan };
    // Of the panel that begins in this overlap, and of the one that ends in it.
    double of_beginning(int distance, Dye dye) const { return at(distance).factors[dye]; }
    double of_ending(int distance, Dye dye) const { return at(distance).factors[3 + dye]; }

private:
    struct Record {
        int position;
        std::array<double, 6> factors;
    };
    const Record &at(int distance) const;

    std::vector<Record> records_;
};

} // namespace dyesub
