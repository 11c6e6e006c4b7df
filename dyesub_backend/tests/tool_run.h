/*
 * Gives the tests a print queue, a small picture and short limits, and runs the panorama program
 * in the same process. An order is built by order, completed by withQueue and handed to run, which
 * captures the output and boils it down to a row of states. The last message and the exit code
 * stay in members until the next run.
 */
#pragma once

#include "dyesub_backend/panorama_tool.h"
#include "testing/print_server.h"

#include <QImage>
#include <QJsonDocument>
#include <QJsonObject>
#include <QTemporaryDir>
#include <gtest/gtest.h>

// The printer's lock holds for the whole machine, so each test program has a printer of its own.
inline const std::string serial = "DS6TEST" + std::to_string(getpid());

// The panorama program, in more of a hurry than usual, with a queue for its printer and a picture to print.
class ToolRun : public testing::Test {
protected:
    ToolRun() {
        QImage picture(600, 200, QImage::Format_RGB32);
        picture.fill(Qt::darkCyan);
        picture.save(photo_);
        // Server and queue are set up once in each process, while picture and folder are new for
        // each test.
        static const PrintServer &server = PrintServer::running();
        // The address carries the serial number, which ties the queue to the printer of this
        // process.
        const QString addQueue = QStringLiteral("cd %1 && ln -sf folder bin/backend/usb && "
                                                "sed 's/Photo PDF/DS620/g' photo.ppd > ds620.ppd && "
                                                "lpadmin -p ds620 -E -v 'usb://DNP/DS620?serial=%2' -P ds620.ppd")
                                     .arg(server.folder(""), QString::fromStdString(serial));
        // The result is kept, so a queue that couldn't be added fails each test and not just the
        // first.
        static const int added = std::system(addQueue.toUtf8().constData());
        EXPECT_EQ(added, 0);
    }

    std::vector<std::string> withQueue(std::vector<std::string> arguments) const {
        // The flag for the cancel file must stay last, because its value is added after the loop.
        for (const char *more : {"--sdk-root", DNP_DATA, "--printer", "ds620", "--cancel-file"})
            arguments.push_back(more);
        arguments.push_back(cancel_.toStdString());
        return arguments;
    }
    std::vector<std::string> order(const char *panels, const char *copies = "1") const {
        return {"print", "--source", photo_.toStdString(), "--panels", panels, "--copies", copies};
    }

    // What it said, without the signs of life.
    std::string run(const std::vector<std::string> &arguments) {
        // Must outlive the call, as the pointers below lead into its strings.
        const std::vector<std::string> all = withQueue(arguments);
        std::vector<const char *> texts;
        for (const std::string &argument : all)
            texts.push_back(argument.c_str());
        testing::internal::CaptureStdout();
        exit_status_ = dyesub::run_tool(texts, limits_);
        std::string said;
        for (const QByteArray &line : QByteArray::fromStdString(testing::internal::GetCapturedStdout()).split('\n')) {
            // An empty line, such as the one after the last line break, keeps the message before
            // it.
            last_ = line.isEmpty() ? last_ : QJsonDocument::fromJson(line).object();
            const std::string state = last_["state"].toString().toStdString() + " ";
            // A state that repeats is named once: sending, sending, printing gives "sending
            // printing ".
            if (!line.isEmpty() && !said.ends_with(state)) said += state;
        }
        return said;
    }
    std::string print(const char *panels, const char *copies = "1") { return run(order(panels, copies)); }
    std::string message() const { return last_["message"].toString().toStdString(); }

    QTemporaryDir folder_;
    const QString photo_ = folder_.filePath("photo.png"), cancel_ = folder_.filePath("cancel");
    // In milliseconds.
    dyesub::Limits limits_{.pause = dyesub::Time(10), .cut = dyesub::Time(100), .idle = dyesub::Time(50)};
    int exit_status_ = -1;
    QJsonObject last_;
};
