#pragma once

#include <QStringList>

#include <functional>
#include <optional>

class QWidget;

// Paths go in and come out in their stored form ("C:\Trevik\Procedur"); a place outside the drives keeps this
// machine's own. The boards are polled while a dialog is open.
namespace widgets {

struct FileRequest {
    QString title;
    QString start;              // a folder, or a file to propose
    QStringList filters;        // "Procedures (*.000 *.999)"; letter case doesn't matter
    QString defaultSuffix;      // without its dot, for a name that was typed without one
    bool endsAsFilter = false;  // or else with the ending of the chosen filter
    int *filterIndex = nullptr; // from 0: the filter to begin with, and the one that was chosen
    bool confirmOverwrite = true;
};

std::optional<QString> chooseFileToOpen(QWidget *parent, const FileRequest &request);
QStringList chooseFilesToOpen(QWidget *parent, const FileRequest &request);
std::optional<QString> chooseFileToSave(QWidget *parent, const FileRequest &request);
std::optional<QString> chooseFolder(QWidget *parent, const FileRequest &request);

// Lets tests answer in place of the dialogs; an empty list cancels. Returns the hook that was in place.
using FileChooser = std::function<QStringList(const FileRequest &)>;
FileChooser setFileChooser(FileChooser chooser);

} // namespace widgets
