/*
 * Parses a text of planned printer faults, one a line. readDs620Faults() cuts off comments, skips
 * blank lines and gives each other line to readFault(), where the first word decides which actions
 * are allowed. The first mistake ends the reading with an exception that quotes the whole line.
 */
#include "platform/fake_ds620/body/ds620_fault.h"

#include <map>
#include <sstream>
#include <stdexcept>

static Ds620Fault readFault(std::istringstream words) {
    static const std::map<std::string, Ds620Fault::Action> answers{
        {"silent", Ds620Fault::Silent}, {"short", Ds620Fault::Short}, {"garbage", Ds620Fault::Garbage},
        {"huge", Ds620Fault::Huge},     {"bare", Ds620Fault::Bare},   {"answer", Ds620Fault::Answer}};
    static const std::map<std::string, Ds620Fault::Action> events{
        {"error", Ds620Fault::Error}, {"unplug", Ds620Fault::Unplug}, {"off", Ds620Fault::Off}};

    Ds620Fault fault;
    std::string word;
    words >> fault.step;
    // Any first word but byte, panel and cut counts as a query, and isn't checked against the
    // queries that exist.
    const bool hasPlace = fault.step == "byte" || fault.step == "panel", isEvent = hasPlace || fault.step == "cut";
    if (hasPlace) words >> fault.place;
    // Ends with the action in `word`. When a word or a number is missing, the stream fails, and
    // the check of `words` below catches that.
    while (words >> word && (word == "skip" || word == "times"))
        words >> (word == "skip" ? fault.skip : fault.times);
    const auto &actions = isEvent ? events : answers;
    const auto action = actions.find(word);
    if (!words || action == actions.end()) throw std::runtime_error("unknown action");
    fault.action = action->second;
    if ((isEvent || fault.action == Ds620Fault::Answer) && !(words >> fault.value))
        throw std::runtime_error("number expected");
    if (words >> word) throw std::runtime_error("too many words");
    return fault;
}

std::vector<Ds620Fault> readDs620Faults(const std::string &text) {
    std::vector<Ds620Fault> faults;
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        const std::string words = line.substr(0, line.find('#'));
        if (words.find_first_not_of(" \t\r") == words.npos) continue;
        try {
            faults.push_back(readFault(std::istringstream(words)));
        } catch (const std::runtime_error &error) {
            throw std::runtime_error("printer faults: \"" + line + "\": " + error.what());
        }
    }
    return faults;
}
