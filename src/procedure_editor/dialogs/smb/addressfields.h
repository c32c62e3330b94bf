#pragma once

#include "procedure_editor/editing/texts/smbtexts.h"

class QComboBox;

namespace widgets {
class Form;
}

namespace editor {

inline constexpr char addressInstruction[] =
    "Please enter the Device and Register address. Device 0x16 is SMB.";

QStringList hexByteTexts(); // "0x00" to "0xFF"

// Two rows of a form: the lists `name`Device and `name`Register.
class AddressFields
{
public:
    AddressFields(widgets::Form &form, const QString &name, SmbAddress address);

    SmbAddress address() const;
    bool checkChosen() const; // refuses what is missing

private:
    QComboBox *m_device;
    QComboBox *m_register;
};

} // namespace editor
