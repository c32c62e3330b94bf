#pragma once

#include "records/remote/system.h"

#include <QStringList>

// Where each kind of file lies.
namespace engine::remote {

using records::remote::FileKind;

// Several only for the active data files of the system types that keep them by groups.
QStringList foldersOf(FileKind kind);
bool isListed(FileKind kind, const QString &name);

// Empty for a name that would lead elsewhere, and for a kind that can't be fetched or sent.
QString pathToGet(FileKind kind, const QString &name);
QString pathToSend(FileKind kind, const QString &name);

} // namespace engine::remote
