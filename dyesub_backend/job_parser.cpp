/*
 * Cuts a panorama's print job into panels that the printer joins again. split_panorama() reads the
 * commands, finds the three dye planes and copies a window of rows from each into every panel,
 * with thinner dye where panels overlap. is_sound() reads a finished panel back with the same
 * functions that read the job.
 */
#include "dyesub_backend/job_parser.h"

#include <algorithm>
#include <stdexcept>
#include <string>

namespace dyesub {
namespace {

constexpr int margin_rows = 18; // white, at both ends of a panel
constexpr int picture_rows = panel_rows - 2 * margin_rows;
// 2436 - 36 leaves 2400 rows of picture, of which 2400 - 1800 = 600 overlap the next panel.
constexpr int overlap = picture_rows - panel_advance;

// In the order of SeamTable::Dye.
constexpr std::string_view planes[] = {"IMAGE YPLANE", "IMAGE MPLANE", "IMAGE CPLANE"};

const char *continuation(bool is_last) { return is_last ? "00000200" : "00010200"; } // with a third of the overlap

void append(Bytes &bytes, ByteView more) { bytes.insert(bytes.end(), more.begin(), more.end()); }

// How much of its dye a panel gives in one of its rows.
double share(const SeamTable &seams, SeamTable::Dye dye, const Panel &panel, int row) {
    // Both tables are asked by the distance to the panel's own edge of the picture: here row 0
    // asks for 600 and row 599 for 1.
    if (panel.number > 0 && row < overlap) return seams.of_beginning(overlap - row, dye);
    // Row 1800 still gives all its dye, row 1801 asks for 599 and the last, 2399, for 1.
    if (!panel.is_last && row > panel_advance) return seams.of_ending(picture_rows - row, dye);
    return 1;
}

void append_row(Bytes &bytes, ByteView row, double share) {
    if (share == 1) return append(bytes, row);
    std::array<uint8_t, 256> thinned;
    // 255 is white, so the dye is what is missing from it. At a share of 0.5 a light of 55 has 200
    // of dye, keeps 100 and becomes 155. The clamp is for shares outside 0 to 1, which would wrap
    // round in a byte.
    for (int light = 0; light < 256; ++light)
        thinned[size_t(light)] = uint8_t(std::clamp(255 - (255 - light) * share, 0., 255.));
    for (const uint8_t light : row)
        bytes.push_back(thinned[light]);
}

void append_plane(Panel &panel, ByteView plane, SeamTable::Dye dye, const SeamTable &seams) {
    const std::string_view name = planes[dye];
    append(panel.data, command_with(name.substr(0, 5), name.substr(6), plane_size(panel_rows)));
    append(panel.data, plane_header(panel_rows));
    const Bytes margin(size_t(margin_rows * native_width), 255);
    append(panel.data, margin);
    // plane_size() serves as an offset here: past the header, the panorama's own margin and 1800
    // rows for each earlier panel. Panel 1 starts at row 1818 and ends at 4218, just before the
    // last margin of 4236 rows.
    const ByteView rows = plane.subspan(plane_size(margin_rows + panel.number * panel_advance));
    for (int row = 0; row < picture_rows; ++row)
        append_row(panel.data, rows.subspan(size_t(row * native_width), native_width), share(seams, dye, panel, row));
    append(panel.data, margin);
}

} // namespace

std::vector<Panel> split_panorama(ByteView job, const SeamTable &seams) {
    std::vector<Command> commands;
    // Each call shortens `job`, which ends the loop. The commands are views into the caller's
    // bytes.
    while (!job.empty())
        commands.push_back(take_command(job));
    const auto plane = [&](std::string_view name) {
        const auto found = std::ranges::find(commands, name, &Command::name);
        if (found == commands.end()) throw std::runtime_error("The printjob lacks " + std::string(name));
        return found->content;
    };
    const int rows = rows_of_plane(plane(planes[0]));
    // 4236 rows give 2 and 6036 give 3. The division rounds down, so 4300 rows give 2 as well, and
    // the exact comparison below refuses them.
    const int count = (rows - panel_rows) / panel_advance + 1;
    if ((count != 2 && count != 3) || rows != panorama_rows(count))
        throw std::runtime_error("Invalid panorama size (" + std::to_string(rows) + " rows)");

    std::vector<Panel> panels;
    for (int number = 0; number < count; ++number) {
        Panel panel{number, number + 1 == count, {}};
        panel.data.reserve(3 * plane_size(panel_rows) + 5 * command_size);
        append(panel.data, command("CNTRL", "CONT_PANORAMA", continuation(panel.is_last)));
        for (const SeamTable::Dye dye : {SeamTable::yellow, SeamTable::magenta, SeamTable::cyan}) {
            const ByteView whole = plane(planes[dye]);
            // append_plane() cuts at offsets worked out from the first plane's rows, so a shorter
            // plane would be read past its end.
            if (rows_of_plane(whole) != rows) throw std::runtime_error("The planes differ in their size");
            append_plane(panel, whole, dye, seams);
        }
        append(panel.data, command("CNTRL", "START"));
        panels.push_back(std::move(panel));
    }
    return panels;
}

bool is_sound(const Panel &panel) try {
    std::string order;
    for (ByteView rest = panel.data; !rest.empty();) {
        const Command command = take_command(rest);
        // With the names strung together, one comparison at the end finds a command that is
        // absent, doubled, foreign or out of place.
        order += std::string(command.name) + "; ";
        if (command.name.starts_with("IMAGE") && rows_of_plane(command.content) != panel_rows) return false;
        if (command.name == "CNTRL CONT_PANORAMA" && command.text() != continuation(panel.is_last)) return false;
    }
    return order == "CNTRL CONT_PANORAMA; IMAGE YPLANE; IMAGE MPLANE; IMAGE CPLANE; CNTRL START; ";
} catch (const std::runtime_error &) {
    return false;
}

} // namespace dyesub
