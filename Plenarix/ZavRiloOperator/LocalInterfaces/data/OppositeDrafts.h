#pragma once
#include <utility>
#include <vector>

#include "ZavfynDraftContext.h"

// What the other side of a wall needs so that both stay parallel when one side leans: drafts about planes of their own,
// one for all faces that turn about the same plane. None when the neutral element does not lie in a plane.
using FacesAcrossWall = std::vector<std::pair<const ZavFace*, ZavListPtrZavFace>>;  // each with those opposite it
std::vector<ZavfynDraftInputData::Data> GetOppositeDrafts(const ZavfynDraftInputData::Data& draft,
                                                          const FacesAcrossWall& faces, const ZavBody& body);
