#pragma once

#include "base/async.h"
#include "core/locale_service.h"
#include "ui/notice_service.h"

// Saves the code of an address as a picture for table cards, 1024 pixels wide, where this machine keeps downloads.
// Ends with its path; one of the same name is replaced.
QCoro::Task<QString> saveQrPng(QString name, QString address);

// The same for the operator, who is told of it and sees the file.
void handOutQrPng(const QString &name, const QString &address, const LocaleService &locale, NoticeService &notices);

// The same for many codes, in a folder of their own there. One that can't be saved is left out; throws if none can.
struct NamedCode {
    QString name, address;
};
struct SavedCodes {
    QString folder;
    int count = 0;
};
QCoro::Task<SavedCodes> saveQrPngs(QString folder, QList<NamedCode> codes);
