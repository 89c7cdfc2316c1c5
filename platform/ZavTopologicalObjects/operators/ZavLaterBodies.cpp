/*
 * Carries bodies that are newer than a stream's first record along with a later record. The writer
 * picks them by tag and stores them as a model of their own. The reader loads this model into a
 * separate factory, copies each body into the one in use, and pairs the parts of both by position,
 * which gives a map from recorded tags to present objects. This rests on PartsOf listing both in
 * the same order.
 */
#include "ZavLaterBodies.h"

#include <algorithm>
#include <sstream>

#include "ZavBodyKernel.h"
#include "ZavLeftOutOfRecords.h"
#include "ZavMathStream.h"

namespace {

constexpr const char* Key = "LaterBodies";

// The body and everything in it, always in the same order.
ZavListPtrZavGeometry PartsOf(const ZavBody& body) {
  ZavListPtrZavCell cells;
  body.GetAllCells(-1, cells);
  ZavListPtrZavGeometry parts(cells);
  parts.Append(const_cast<ZavBody*>(&body));
  for (int i = 1; i <= body.GetNbDomains(); ++i) parts.Append(body.GetDomain(i));
  return parts;
}

}  // namespace

void ZavWriteLaterBodies(ZavMathStream& stream, const std::vector<std::int64_t>& named) {
  const ZavMathStream::Model model = stream.GetModel();
  const auto isNamed = [&](const ZavGeometry* part) {
    const auto tag = static_cast<std::int64_t>(part->GetTag());
    // With a last tag of 500, a named object 500 is in the first record and carries nothing; 501
    // brings its whole body along.
    return part->GetTag() > model.lastTag && std::find(named.begin(), named.end(), tag) != named.end();
  };
  ZavListPtrZavBody all, others;
  model.factory->GetBodies(all);
  for (ZavBody* body : all) {
    const ZavListPtrZavGeometry parts = PartsOf(*body);
    if (std::none_of(parts.begin(), parts.end(), isNamed)) others.Append(body);
  }
  if (others.Size() == all.Size()) return;
  // Has to stand until Write is done, as it keeps the other bodies out of the bytes.
  const ZavLeftOutOfRecords without(*model.factory, others);
  std::ostringstream bodies;
  model.factory->Write(bodies);
  stream.WriteString(bodies.str(), Key);
  stream.WriteULong(model.lastTag, "After");
}

ZavOperatorRecord::ObjectsByTag ZavReadLaterBodies(ZavMathStream& stream, ZavGeoFactory& factory, double scale) {
  ZavOperatorRecord::ObjectsByTag objects;
  std::string bytes;
  if (!stream.IsNext(Key) || !stream.ReadString(bytes, Key)) return objects;
  std::uint64_t lastTag = 0;
  stream.ReadULong(lastTag, "After");
  ZavGeoFactory recorded;
  std::istringstream text(bytes);
  recorded.Read(text, scale);
  ZavListPtrZavBody bodies;
  recorded.GetBodies(bodies);
  for (const ZavBody* body : bodies) {
    const ZavListPtrZavGeometry from = PartsOf(*body);
    const ZavListPtrZavGeometry to = PartsOf(*ZavBodyOf(factory, ZavShapeOf(*body), body->GetName()));
    // With different counts, the pairing by position would give tags to the wrong objects.
    if (from.Size() != to.Size()) ZAV_THROW(InvalidInputData);
    // A body can come along for one new face. After a last tag of 500, its part 512 gets an entry,
    // but its part 480 does not.
    for (int i = 1; i <= from.Size(); ++i)
      if (from[i]->GetTag() > lastTag) objects[from[i]->GetTag()] = to[i];
  }
  return objects;
}
