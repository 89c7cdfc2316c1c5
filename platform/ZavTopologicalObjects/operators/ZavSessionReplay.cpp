/*
 * Repeats an operator by writing it to memory and reading it back within the same session.
 * FindImages translates a recorded tag into the tags of what stands for that object now.
 */
#include "ZavSessionReplay.h"

#include "ZavGeoFactory.h"
#include "ZavMathStream.h"
#include "ZavTopOpInError.h"

std::unique_ptr<ZavHoxReplay> ZavSessionReplay::Repeat(ZavTopOperator& op) {
  ZavMathStream written;
  written.SetReplay(this);
  if (!ZavSaveHoxReplay(op, written)) return nullptr;
  ZavMathStream read(written.GetBytes());
  read.SetReplay(this);
  return ZavRebindOnLoadHoxReplay(read);
}

std::vector<std::int64_t> ZavSessionReplay::FindImages(std::int64_t tag) const {
  ZavGeometry* object = _Session.factory->FindByTag(static_cast<unsigned long>(tag));
  // An unknown tag passes unchanged. If object 12 was split into 40 and 41, the answer is {40,
  // 41}.
  if (!object || !_Images) return {tag};
  ZavListPtrZavGeometry images;
  _Images(*object, images);
  if (images.IsEmpty()) {
    ZavTopOpInError error("TopOpIntInvalidInput");
    error.AddParameter("an earlier edit took away what this one is to work on");
    throw error;
  }
  std::vector<std::int64_t> tags;
  for (const ZavGeometry* image : images) tags.push_back(static_cast<std::int64_t>(image->GetTag()));
  return tags;
}
