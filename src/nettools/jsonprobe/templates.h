#pragma once

#include <QStringList>

#include <vector>

namespace jsonprobe {

// An example of a request, for the user to edit.
struct Template {
    int FClass, FNum;
    const char *hint;
    bool hasChannel = true;
    QStringList parameters; // as they are written

    // `channel` counts from 0.
    QString text(int channel) const;
};

const std::vector<Template> &allTemplates();
const Template &templateOf(int FClass, int FNum);
Template regimeStart(const QString &regime);

} // namespace jsonprobe
