#pragma once

#include <QString>

// Takes secrets and personal data out of log lines before they leave the machine.
QString redactForReport(QString text);
