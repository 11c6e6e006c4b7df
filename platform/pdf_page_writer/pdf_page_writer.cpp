/*
 * Builds a one-page PDF in memory. Each picture becomes a numbered object in pictures_, a name in
 * resources_ and a drawing command in drawing_, while offsets_ records where the object begins, so
 * its length is also the latest object number. finish() joins header, pictures and page objects
 * and closes with the table of offsets. It adds its own objects to offsets_ too, so call it once,
 * after the last picture.
 */
#include "platform/pdf_page_writer/pdf_page_writer.h"

#include <charconv>
#include <stdexcept>
#include <zlib.h>

namespace {

constexpr std::string_view header = "%PDF-1.4\n%\xE2\xE3\xCF\xD3\n";

// The same in every language, unlike printf.
std::string number(double value) {
    char text[64];
    // Fixed notation, because PDF numbers have no exponent: 595.5 becomes 595.500000.
    const auto end = std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, 6).ptr;
    return std::string(text, end);
}

// The length counts the data alone, without the line break before endstream. The caller adds the
// object's number and endobj.
std::string stream(std::string_view attributes, std::string_view data) {
    std::string text = "<<";
    text.append(attributes).append("/Length ").append(std::to_string(data.size())).append(">>\nstream\n");
    return text.append(data).append("\nendstream\n");
}

} // namespace

PageMatrix PageMatrix::then(const PageMatrix &next) const {
    // Scaling by 2, then moving by 10 gives a = 2 and e = 10, so x = 3 lands on 16; in the other
    // order e is 20 and it lands on 26.
    return {next.a * a + next.c * b, next.b * a + next.d * b,          next.a * c + next.c * d,
            next.b * c + next.d * d, next.a * e + next.c * f + next.e, next.b * e + next.d * f + next.f};
}

void PdfPageWriter::addJpeg(std::string_view file, int width, int height, bool grey, const PageMatrix &place) {
    addPicture(file, "DCTDecode", grey ? "DeviceGray" : "DeviceRGB", width, height, place);
}

void PdfPageWriter::addPixels(const uint8_t *rgb, size_t bytesPerRow, int width, int height, const PageMatrix &place) {
    std::string rows;
    rows.reserve(size_t(width) * 3 * height);
    // Rows in memory may be padded up to bytesPerRow, but PDF wants them back to back.
    for (int y = 0; y < height; ++y)
        rows.append(reinterpret_cast<const char *>(rgb + y * bytesPerRow), size_t(width) * 3);
    uLongf length = compressBound(rows.size());
    std::string packed(length, '\0');
    if (compress2(reinterpret_cast<Bytef *>(packed.data()), &length, reinterpret_cast<const Bytef *>(rows.data()),
                  rows.size(), Z_BEST_SPEED) != Z_OK)
        throw std::runtime_error("the picture cannot be packed");
    addPicture(std::string_view(packed).substr(0, length), "FlateDecode", "DeviceRGB", width, height, place);
}

void PdfPageWriter::addPackedRows(std::string_view rows, int width, int height, const PageMatrix &place) {
    // The filter comes last in addPicture's attributes, so its parameters can follow the name.
    // Predictor 15 means that each row starts with its PNG filter byte; Columns tells the reader
    // how long a row is.
    const std::string filter =
        "FlateDecode/DecodeParms<</Predictor 15/Colors 3/BitsPerComponent 8/Columns " + std::to_string(width) + ">>";
    addPicture(rows, filter.c_str(), "DeviceRGB", width, height, place);
}

void PdfPageWriter::addPicture(std::string_view data, const char *filter, const char *colours, int width, int height,
                               const PageMatrix &place) {
    // finish() puts the pictures right behind the 15 bytes of the header, so the place is known
    // already.
    offsets_.push_back(header.size() + pictures_.size());
    const std::string object = std::to_string(offsets_.size());
    pictures_ +=
        object + " 0 obj\n" +
        stream("/Type/XObject/Subtype/Image/BitsPerComponent 8/Interpolate true/Width " + std::to_string(width) +
                   "/Height " + std::to_string(height) + "/ColorSpace/" + colours + "/Filter/" + filter,
               data) +
        "endobj\n";
    resources_ += "/P" + object + " " + object + " 0 R";
    // q and Q keep the matrix to this picture. Later pictures cover earlier ones.
    drawing_ += "q ";
    for (const double value : {place.a, place.b, place.c, place.d, place.e, place.f})
        drawing_ += number(value) + " ";
    drawing_ += "cm /P" + object + " Do Q\n";
}

std::string PdfPageWriter::finish() {
    std::string file(header);
    file += pictures_;
    const auto add = [&](const std::string &object) {
        offsets_.push_back(file.size());
        file += std::to_string(offsets_.size()) + " 0 obj\n" + object + "endobj\n";
        return std::to_string(offsets_.size()) + " 0 R";
    };
    const std::string size = number(width_) + " " + number(height_);
    const std::string drawing = add(stream("", "1 g 0 0 " + size + " re f\n" + drawing_));
    // The page must name its parent before that is written. With two pictures the drawing is
    // object 3, the page 4 and the parent 5, which is 3 + 2.
    const std::string pages = std::to_string(offsets_.size() + 2) + " 0 R";
    const std::string page = add("<</Type/Page/Parent " + pages + "/MediaBox[0 0 " + size + "]/Contents " + drawing +
                                 "/Resources<</XObject<<" + resources_ + ">>>>>>\n");
    add("<</Type/Pages/Count 1/Kids[" + page + "]>>\n");
    const std::string root = add("<</Type/Catalog/Pages " + pages + ">>\n");

    const size_t table = file.size();
    const std::string entries = std::to_string(offsets_.size() + 1);
    file += "xref\n0 " + entries + "\n0000000000 65535 f \n";
    // Readers find entries by counting, so each must take exactly 20 bytes, with the offset filled
    // up to ten digits.
    for (const size_t offset : offsets_) {
        const std::string digits = std::to_string(offset);
        file += std::string(10 - digits.size(), '0') + digits + " 00000 n \n";
    }
    return file + "trailer\n<</Size " + entries + "/Root " + root + ">>\nstartxref\n" + std::to_string(table) +
           "\n%%EOF\n";
}
