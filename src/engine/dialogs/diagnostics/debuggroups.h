#pragma once

class QPlainTextEdit;
class QWidget;

// The groups of the debug panel, each complete in itself.
namespace engine::dialogs::debuggroup {

QWidget *autoReset();
QWidget *blankRF1();
QWidget *sendBin();
QWidget *smbValueWrite();
QWidget *smbGenericWrite();
QWidget *activePulse();
QWidget *uploadMemory(QPlainTextEdit &memo);
QWidget *r950Calibration();
QWidget *labCalibration();
QWidget *readMemoryButton();
QWidget *forceJumpReport();
QWidget *fastSegment();

} // namespace engine::dialogs::debuggroup
