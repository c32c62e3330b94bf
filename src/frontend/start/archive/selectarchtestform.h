#pragma once

#include <QStringList>

class QWidget;

namespace frontend::start {

// The archived files that the mask finds. The boards are polled while a large archive is read.
QStringList searchArchive(QWidget *parent, const QString &mask);

// The name of the archived file that the operator chooses; empty for none.
QString selectArchivedTest(QWidget *parent);

} // namespace frontend::start
