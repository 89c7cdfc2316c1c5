#pragma once
#include "ZavBody.h"
#include "ZavHoxJournalList.h"

// Some ways of an edit cut faces anew and know only what became of these. An edge whose trace is lost is then the one
// between the same two faces, if there is, or was, no other such edge. `images` are those that are known, with null for
// what is gone; `made` are edges of the result that nothing is known of.
void ZavTraceEdges(const ZavListPtrZavBody& before, const ZavBody& after, const std::vector<ZavCell*>& made,
                   ZavHoxJournalList::Images& images);
