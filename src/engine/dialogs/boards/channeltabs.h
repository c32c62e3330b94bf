#pragma once

class QWidget;

// The further tabs of the controller board configuration.
namespace engine::dialogs {

QWidget *makeChannelAssignmentTab();
QWidget *makeCombineTab();

} // namespace engine::dialogs
