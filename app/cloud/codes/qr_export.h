#pragma once

#include "base/async.h"

// Saves the code of an address as a picture for table cards, 1024 pixels wide, where this machine keeps downloads.
// Ends with its path; one of the same name is replaced.
QCoro::Task<QString> saveQrPng(QString name, QString address);
