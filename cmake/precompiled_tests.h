// The same for tests. QTest and QSignalSpy differ from room to room, so they stay out.
#include "precompiled.h"

#include <gtest/gtest.h>

#include <QGuiApplication>
#include <QQmlEngine>
#include <QQuickItem>
#include <QQuickWindow>
#include <QTemporaryDir>
