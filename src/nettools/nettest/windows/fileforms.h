#pragma once

#include "nettools/nettest/protocol/remotefiles.h"
#include "widgets/windows/dialog.h"

class QComboBox;
class QLineEdit;

// The windows on the tester's files. Closing one doesn't stop its transfer.
namespace nettest {

class TFileListingForm : public widgets::Dialog
{
public:
    TFileListingForm(RemoteFiles &files, QWidget *parent);

private:
    class Model;
    void showEvent(QShowEvent *event) override;

    Model *m_model;
};

class TFileTransferForm : public widgets::Dialog
{
public:
    enum Direction { Send, Get };

    TFileTransferForm(Direction direction, RemoteFiles &files, QWidget *parent);

private:
    void showEvent(QShowEvent *event) override;
    void transfer();

    Direction m_direction;
    RemoteFiles &m_files;
    QComboBox *m_types;
    QLineEdit *m_file;
};

} // namespace nettest
