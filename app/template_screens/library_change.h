#pragma once

#include "templates/template_service.h"
#include "ui/notice_service.h"

// A change of the library that the operator asks for on `page`. What follows it happens only while that is open; a
// failure is told.
void changeLibrary(TemplateService &templates, NoticeService &notices, QObject *page,
                   std::function<void(TemplateLibrary &)> edit, std::function<void()> then = {});
