#pragma once

#include "registration/fields/FieldList.h"
#include "registration/modem/Packet.h"

#include <optional>
#include <vector>

class StatusDialog;

// Sends a registration over the telephone: the number is that of the field "_CAL", else the service's own,
// behind the prefix "dlpr", and the modem that of "_MDM". Returns the commands that the service answers with,
// or nothing when the registration has not arrived, of which the dialog tells the user.
//
// With the first name "ModemDump" everything that goes over the line is written to the file "ModemDump.txt".
std::optional<std::vector<RemoteCommand>> RegisterByModem(const FieldList& product, const FieldList& fields,
                                                          StatusDialog& dialog);
