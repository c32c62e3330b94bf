/*
 * Offers the device and register of an SMB address as two lists of byte texts. The index of an
 * entry is the byte itself, so the address is read straight from the indexes.
 */
#include "procedure_editor/dialogs/smb/addressfields.h"

#include "procedure_editor/dialogs/refuse.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

namespace editor {

QStringList hexByteTexts()
{
    QStringList texts;
    for (int byte = 0; byte <= 0xFF; ++byte)
        texts << hexByteText(byte);
    return texts;
}

AddressFields::AddressFields(widgets::Form &form, const QString &name, SmbAddress address)
    : m_device(form.add("Device address", widgets::choice(name + "Device", hexByteTexts(), address.device))),
      m_register(
          form.add("Register address", widgets::choice(name + "Register", hexByteTexts(), address.reg)))
{
    // Only the caption changes; the entry keeps its place and thus its value.
    m_device->setItemText(formats::smartBatteryDevice, hexByteText(formats::smartBatteryDevice) + " SMB");
}

SmbAddress AddressFields::address() const
{
    return {m_device->currentIndex(), m_register->currentIndex()};
}

bool AddressFields::checkChosen() const
{
    // The device comes first and a refusal returns at once, so the user sees one message at a
    // time.
    if (address().device == noAddress)
        return refuse(m_device, "You must set the device address.");
    return address().reg != noAddress || refuse(m_register, "You must set the SMB address.");
}

} // namespace editor
