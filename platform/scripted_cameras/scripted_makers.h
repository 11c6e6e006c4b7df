#pragma once

#include "platform/scripted_cameras/scripted_camera.h"

#include <deque>

class ScriptedNikon : public ScriptedCamera {
public:
    explicit ScriptedNikon(Setup setup);

private:
    Answer obey(const Request &request) override;
    void endSession() override;

    bool isBusy_ = false;
    uint16_t outcome_ = PtpCode::Ok; // of its latest focusing
};

// Its photos wait in its memory, under one handle, and a property tells that one is there.
class ScriptedSony : public ScriptedCamera {
public:
    explicit ScriptedSony(Setup setup);
    bool takesData(uint16_t operation) const override;

private:
    Answer obey(const Request &request) override;
    Answer press(uint16_t button, PtpView state);
    void shoot() override;
    PtpBytes allProperties() const;

    std::deque<File> memory_;
    QByteArray frame_;
};

// Obeys only while the computer has control. Which button 0x100E presses is a property.
class ScriptedFujifilm : public ScriptedCamera {
public:
    explicit ScriptedFujifilm(Setup setup);

private:
    Answer obey(const Request &request) override;
    Answer press();
    void endSession() override;

    PtpBytes whatIsNew();

    QByteArray frame_; // shown until it is deleted
    bool hasNewPhoto_ = false;
    uint32_t liveTransaction_ = 0;
};

class ScriptedPanasonic : public ScriptedCamera {
public:
    explicit ScriptedPanasonic(Setup setup);

private:
    Answer obey(const Request &request) override;
};

// Speaks the dialect of the EOS bodies, with numbers of its own.
class ScriptedPowerShot : public ScriptedCamera {
public:
    explicit ScriptedPowerShot(Setup setup);
    bool takesData(uint16_t operation) const override;

private:
    Answer obey(const Request &request) override;
    Answer setProperty(PtpView block);
    Answer press(uint32_t buttons);
    void shoot() override;
    void endSession() override;
    void report(uint16_t code);
    void queue(uint32_t type, const std::vector<uint32_t> &words, const std::string &tail = {});

    PtpBytes records_; // that nobody has asked for yet
    std::set<uint32_t> unconfirmed_;
    bool isRemote_ = false;
};
