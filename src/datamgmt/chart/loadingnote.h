#pragma once

#include <QLabel>
#include <QTimer>

namespace datamgmt {

// Tells in a corner of a chart that its files are still being read, and how far. The mouse doesn't notice it.
class LoadingNote : public QLabel
{
public:
    explicit LoadingNote(QWidget *chart);

    void begin(); // it shows only when the reading takes a while
    void tell(int percent);
    void end();

private:
    QTimer m_showing;
};

} // namespace datamgmt
