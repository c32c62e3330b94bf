#pragma once

#include "formation/windows/common/shell.h"

namespace formation {

// The windows that the main window opens from folders of their own.
struct Openings {
    std::function<void(Shell &, QWidget *parent, TrayPlace)> detail;
    enum class Marks { BadOnly, EmptyToo };
    std::function<void(Shell &, QWidget *parent, TrayPlace, Marks)> markChannels;
    std::function<void(Shell &, QWidget *parent)> gradeEditor;
    std::function<void(Shell &, QWidget *parent)> systemSetup; // returns at once
};

const Openings &openings();

} // namespace formation
