#pragma once

#include <QStringList>

#include <vector>

namespace jsonprobe {

// How a request names its channels.
enum class Address { None, Channel, List };

// An example of a request, for the user to edit. What it may do to a cell is left for him to enter: the
// tester refuses a text where it needs a number.
struct Template {
    int FClass, FNum;
    const char *hint;
    Address address = Address::Channel;
    QStringList parameters; // as they are written

    // `channel` counts from 0.
    QString text(int channel) const;
};

const std::vector<Template> &allTemplates();
const Template &templateOf(int FClass, int FNum);
Template regimeStart(const QString &regime);
Template startOfSelection();

} // namespace jsonprobe
