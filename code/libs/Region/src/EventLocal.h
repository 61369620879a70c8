#pragma once

struct EventRecord;
struct NamedData;

int ReadHitsNeeded(const NamedData& node, int index); // by a region's spell event, at this difficulty
void CheckAnimationName(const EventRecord& event);    // of a "TriggerFCAAnimation"; logs
