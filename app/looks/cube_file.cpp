/*
 * Turns .cube text into a ColorTable and back. CubeReader goes through the text line by line, puts
 * keywords into the table and collects all rows of numbers in one flat list. Only finish() knows
 * both sizes, so it checks the totals and splits that list into shaper and table. Film effects
 * travel as JSON in a line that starts like a comment, which toCube() writes and readLine() looks
 * for. Whatever is wrong ends in a Problem through require().
 */
#include "looks/cube_file.h"

#include "base/json.h"
#include "base/problem.h"

#include <charconv>
#include <cmath>

namespace {

// The # makes it a comment to other programs. The space at the end is part of the mark, so the
// JSON starts right after it.
constexpr std::string_view effectsMark = "# QINGLAN_FILM_EFFECTS_V1 ";
constexpr const char *badValue = "LUT 包含无效数值";

// A table has a million numbers: the text of a problem is made only when there is one.
template <class Text>
void require(bool right, const Text &problem) {
    if (!right) throw Problem(problem, "bad_cube");
}

// The range from tab to carriage return covers line ends as well, so the \r of Windows files goes
// when a line is trimmed.
bool isBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

std::string_view trimmed(std::string_view text) {
    while (!text.empty() && isBlank(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && isBlank(text.back()))
        text.remove_suffix(1);
    return text;
}

// Moves the caller's text past the word: "0.1 0.2" gives "0.1" and leaves " 0.2". At the end of
// the text the word is empty, which toNumber() refuses.
std::string_view takeWord(std::string_view &text) {
    text = trimmed(text);
    size_t end = 0;
    while (end < text.size() && !isBlank(text[end]))
        ++end;
    const std::string_view word = text.substr(0, end);
    text.remove_prefix(end);
    return word;
}

// Decimals are read as doubles: some programs write what is next to nothing as 2e-308.
template <class Number>
std::optional<Number> toNumber(std::string_view word) {
    // std::from_chars takes a minus but no plus. A plus on its own stays, and fails.
    if (word.size() > 1 && word[0] == '+') word.remove_prefix(1);
    Number number{};
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
    // The word must be used up: "1.5x" is no number, although its start can be read.
    if (error != std::errc() || end != word.data() + word.size()) return {};
    return number;
}

template <class Text>
float toFloat(std::string_view word, const Text &problem) {
    const auto number = toNumber<double>(word);
    // Checked as a float: 1e39 is a good double but infinite once narrowed. The words nan and inf,
    // which std::from_chars accepts, are stopped here too.
    require(number && std::isfinite(float(*number)), problem);
    return float(*number);
}

template <class Text>
float takeNumber(std::string_view &text, const Text &problem) {
    return toFloat(takeWord(text), problem);
}

class CubeReader {
public:
    ColorTable read(const QByteArray &file) {
        std::string_view text(file.constData(), size_t(file.size()));
        // A byte order mark is no blank, so it would stick to the first word of the file and hide
        // a keyword.
        if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
        while (!text.empty()) {
            const size_t end = std::min(text.find('\n'), text.size());
            readLine(trimmed(text.substr(0, end)));
            // The last line may lack its line end; then end + 1 lies past the text and has to be
            // cut back.
            text.remove_prefix(std::min(end + 1, text.size()));
        }
        return finish();
    }

private:
    void readLine(std::string_view line) {
        // Has to come before comments are cut off below, or the effects would be lost with them.
        if (line.starts_with(effectsMark)) {
            line.remove_prefix(effectsMark.size());
            const auto effects = json::parseObject(QByteArray(line.data(), qsizetype(line.size())));
            require(effects.has_value(), "胶片参数无效");
            table_.filmEffects = filmEffectsFromJson(*effects);
            return;
        }
        line = trimmed(line.substr(0, line.find('#')));
        if (line.empty()) return;
        const char first = line[0], second = line.size() > 1 ? line[1] : ' ';
        const auto opensNumber = [](char c) { return (c >= '0' && c <= '9') || c == '.'; };
        // Sign and first digit decide, so "-.5 0 1" is a row, while a line that starts with "nan"
        // is taken for a keyword.
        if (opensNumber(first) || ((first == '+' || first == '-') && opensNumber(second))) return readRow(line);
        readKeyword(line);
    }

    void readRow(std::string_view line) {
        std::string_view words[3];
        for (std::string_view &word : words)
            word = takeWord(line);
        // An empty third word means too few numbers, and anything left over means too many.
        require(!words[2].empty() && trimmed(line).empty(), "LUT 数据行必须包含 RGB 三个数值");
        for (std::string_view word : words)
            rows_ << toFloat(word, badValue);
    }

    // Keywords count in any case of letters. Unknown ones are passed over, so extras of other
    // programs do no harm.
    void readKeyword(std::string_view line) {
        const std::string_view word = takeWord(line);
        const QString keyword = QString::fromUtf8(word.data(), qsizetype(word.size())).toUpper();
        const auto words = QByteArray(line.data(), qsizetype(line.size())).simplified().split(' ');
        // Splitting nothing still gives one empty word, which must not count as a value.
        const qsizetype count = words == QByteArrayList{""} ? 0 : words.size();
        if (keyword == "TITLE") {
            table_.title = QString::fromUtf8(line.data(), qsizetype(line.size())).remove('"').trimmed();
        } else if (keyword == "LUT_3D_SIZE" || keyword == "LUT_1D_SIZE") {
            require(count == 1, keyword + " 格式无效");
            const auto size = toNumber<int>(takeWord(line));
            // A size that can't be read counts as not given; finish() decides whether the rest
            // makes sense without it.
            if (keyword == "LUT_3D_SIZE")
                size3d_ = size;
            else
                size1d_ = size.value_or(0);
        } else if (keyword == "LUT_1D_INPUT_RANGE" || keyword == "LUT_3D_INPUT_RANGE") {
            require(count == 2, keyword + " 格式无效");
            const float low = takeNumber(line, keyword + " 范围无效"), high = takeNumber(line, keyword + " 范围无效");
            require(high > low, keyword + " 范围无效");
            if (keyword == "LUT_1D_INPUT_RANGE") {
                table_.shaperMin = low;
                table_.shaperMax = high;
            } else {
                table_.domainMin.fill(low);
                table_.domainMax.fill(high);
            }
        } else if (keyword == "DOMAIN_MIN" || keyword == "DOMAIN_MAX") {
            require(count == 3, keyword + " 需要 3 个数值");
            // The choice yields the member array itself, not a copy, so the numbers land in the
            // table.
            for (float &value : keyword == "DOMAIN_MIN" ? table_.domainMin : table_.domainMax)
                value = takeNumber(line, keyword + " 包含无效数值");
        }
    }

    ColorTable finish() {
        // With curves alone the table stays at size 2, whose preset values change nothing.
        const int size = size3d_.value_or(size1d_ >= 2 ? 2 : 0);
        require(size >= 2 && size <= 65, "仅支持 2 到 65 阶的 3D LUT");
        // Can be checked only now, as the two lines come separately and in any order. Sampling
        // divides by this difference.
        for (size_t c = 0; c < 3; ++c)
            require(table_.domainMax[c] > table_.domainMin[c], "LUT DOMAIN_MAX 必须大于 DOMAIN_MIN");
        require(size1d_ != 1 && size1d_ <= 65536, "LUT_1D_SIZE 必须为 0 或 2 到 65536");
        // With 1024 curve steps and size 33 that is 1024 + 35937 = 36961 rows. The size was
        // limited above, so the cube can't overflow.
        const qsizetype expected = size1d_ + (size3d_ ? qsizetype(size) * size * size : 0), rows = rows_.size() / 3;
        require(size1d_ >= 0 && rows == expected,
                QStringLiteral("LUT 数据数量不匹配：需要 %1 行，实际 %2 行").arg(expected).arg(rows));
        // Rows of the curves come first, those of the table after them.
        if (size1d_ > 0) table_.shaper = rows_.first(3 * size1d_);
        if (size3d_) {
            table_.size = size;
            table_.values = size1d_ > 0 ? rows_.sliced(3 * size1d_) : rows_;
        }
        return table_;
    }

    ColorTable table_;
    std::optional<int> size3d_;
    int size1d_ = 0;
    QList<float> rows_;
};

} // namespace

// A new reader for each text, since it gathers its state while it reads.
ColorTable parseCube(const QByteArray &text) { return CubeReader().read(text); }

QByteArray toCube(const ColorTable &table) {
    // Quotes inside the title would end it early for other readers; parseCube() drops them as
    // well.
    QByteArray text = "TITLE \"" + QString(table.title).remove('"').toUtf8() + "\"\n";
    if (!table.shaper.isEmpty()) text += "LUT_1D_SIZE " + QByteArray::number(table.shaper.size() / 3) + "\n";
    text += "LUT_3D_SIZE " + QByteArray::number(table.size) + "\n";
    const auto range = [&text](const char *keyword, std::initializer_list<float> values) {
        text += keyword;
        for (float value : values)
            text += " " + QByteArray::number(double(value), 'f', 9);
        text += "\n";
    };
    if (!table.shaper.isEmpty()) range("LUT_1D_INPUT_RANGE", {table.shaperMin, table.shaperMax});
    range("DOMAIN_MIN", {table.domainMin[0], table.domainMin[1], table.domainMin[2]});
    range("DOMAIN_MAX", {table.domainMax[0], table.domainMax[1], table.domainMax[2]});
    text += effectsMark.data() + json::compact(toJson(table.filmEffects)) + "\n";
    // Shaper before table, the order in which finish() splits the rows. A line ends after each
    // third number, at i = 2, 5, 8 and so on.
    for (const QList<float> &list : {table.shaper, table.values})
        for (qsizetype i = 0; i < list.size(); ++i)
            text += QByteArray::number(double(list[i]), 'f', 9) + (i % 3 == 2 ? '\n' : ' ');
    return text;
}
