#pragma once

// The load and unload callbacks of the eight animation resources: each prepares the record in its pack and
// enters it into the database, or takes it out again, on the thread that loads the pack. A damaged one is
// named in the log and cannot be found. Objects must be released before the resources that they play go.
namespace AnimHandlers
{
void Register(); // with StreamMgr, until its shutdown
}
