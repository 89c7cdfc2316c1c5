/*
 * Holds what extrusions, revolutions and sweeps share: a profile sketch, a remove-volume flag and
 * two limits, each with a mode, an offset, a point and possibly a feature it stops at. Both limits
 * are written and read by the same code with different keys. Import gathers its values in locals
 * and assigns the members last. getCADProfileSurfaceFromJson picks the derived class.
 */
#include "QelCADProfileSurface.h"

#include <stdexcept>

#include "QelCADExtrude.h"
#include "QelCADRevolve.h"
#include "QelCADSimpleSweep.h"
#include "QelCADSketch.h"
#include "QelErrorMessage.h"
#include "QelJsonReading.h"
#include "ZavHoxOutput.h"

namespace {

// The JSON keys of one limit, so that both sides can share the code that reads and writes them.
struct LimitKeys {
  const char *point, *offset, *feature;
};
constexpr LimitKeys FirstKeys{"first limit surface point", "first limit offset", "first limiting surface"};
constexpr LimitKeys SecondKeys{"second limit surface point", "second limit offset", "second limiting surface"};

// Two flags, as numbers, texts or true and false; none is set when there are not two. Nothing when it is no such list.
std::optional<std::pair<bool, bool>> ReadFlagPair(const ZavJexJsonParser& json, const char* key) {
  std::vector<unsigned char> flags;
  // A list of the wrong length counts as two unset flags and not as an error.
  if (SUCCEEDED(json.ReadBooleans(key, flags)))
    return flags.size() == 2 ? std::pair(flags[0] != 0, flags[1] != 0) : std::pair(false, false);
  std::vector<std::string> texts;
  if (SUCCEEDED(json.ReadStrings(key, texts)) && texts.size() == 2) {
    // Other spellings, such as "True", count as false.
    const auto isTrue = [](const std::string& text) { return text == "TRUE" || text == "true"; };
    return std::pair(isTrue(texts[0]), isTrue(texts[1]));
  }
  std::vector<int> numbers;
  if (FAILED(json.ReadIntegers(key, numbers))) return std::nullopt;
  // Here 1 alone means set, so [1, 2] gives true and false.
  return numbers.size() == 2 ? std::pair(numbers[0] == 1, numbers[1] == 1) : std::pair(false, false);
}

// A limiting feature is written without limiting features of its own: in a chain of them, each limited twice by the one
// before, the text would double with every step. No reader takes more of it.
thread_local bool IsWritingLimit = false;

ZavJexJsonObject WriteLimitingFeature(const QelCADFeature_3D& feature) {
  // The destructor clears the flag even when the export throws; otherwise later exports in this
  // thread would lack their limiting features.
  struct Writing {
    Writing() { IsWritingLimit = true; }
    ~Writing() { IsWritingLimit = false; }
  } writing;
  return feature.exportToJson();
}

void WarnWhenMissing(const ZavJexJsonParser& json, const char* key) {
  if (json.Exist(key)) return;
  ZavHoxOutput::GetOut() << "importFromJson - warning: json is missing keyword \"" << key
                         << "\". Imported profile surface feature is incomplete.\n";
}

}  // namespace

QelCADProfileSurface::QelCADProfileSurface(std::shared_ptr<QelCADSketch> profile, bool solid)
    : QelCADFeature_3D(solid), _Profile(std::move(profile)) {}

ZavBody* QelCADProfileSurface::getProfileBody() const {
  return _Profile->getProfileBody();
}

std::pair<std::shared_ptr<QelCADFeature_3D>, std::shared_ptr<QelCADFeature_3D>>
QelCADProfileSurface::getLimitingFeatures() const {
  return {_Limits.first.limitingFeature, _Limits.second.limitingFeature};
}

void QelCADProfileSurface::setLimitingFeatures(std::shared_ptr<QelCADFeature_3D> firstFeature,
                                               std::shared_ptr<QelCADFeature_3D> secondFeature) {
  _Limits.first.limitingFeature = std::move(firstFeature);
  _Limits.second.limitingFeature = std::move(secondFeature);
}

void QelCADProfileSurface::setLimitingFeature(std::shared_ptr<QelCADFeature_3D> feature, LimitingMode mode, bool first,
                                              double offset) {
  setLimitingModeAndOffset(mode, first, offset);
  Limit(first).limitingFeature = std::move(feature);
}

// Leaves the limiting feature in place, whatever the new mode.
void QelCADProfileSurface::setLimitingModeAndOffset(LimitingMode mode, bool first, double offset) {
  Limit(first).mode = mode;
  Limit(first).offset = offset;
}

ZavJexJsonObject QelCADProfileSurface::exportToJson() const {
  ZavJexJsonObject json = QelCADFeature_3D::exportToJson();
  if (_Profile) json.Add("profile", _Profile->exportToJson());
  json.Add("remove volume", int{_RemoveVolume});
  const auto addFlags = [&](const char* key, std::pair<bool, bool> flags) {
    json.Add(key, std::vector<int>{flags.first, flags.second});
  };
  addFlags("up-To-Surface", getUpToSurfaceModes());
  addFlags("profile-Support", getProfileSupportModes());

  const auto addLimit = [&](const LimitKeys& keys, const ProfileSurfaceLimitType& limit) {
    QelAddVector(json, keys.point, limit.limitSurfacePoint);
    json.Add(keys.offset, limit.offset);
    // A feature is written just for the mode UpToSurface. IsWritingLimit stops the nesting after
    // one level: with A limited by B and B by C, the text of A holds B without C.
    if (limit.mode == UpToSurface && limit.limitingFeature && !IsWritingLimit)
      json.Add(keys.feature, WriteLimitingFeature(*limit.limitingFeature));
  };
  addLimit(FirstKeys, _Limits.first);
  addLimit(SecondKeys, _Limits.second);
  return json;
}

void QelCADProfileSurface::importFromJson(const ZavJexJsonParser& json) {
  // The solid flag is read into a separate object, since calling the base import on this one would
  // change it before the other keys are checked.
  QelCADFeature_3D base;
  base.importFromJson(json);

  ZavJexJsonParser profileJson;
  if (FAILED(json.ReadObject("profile", profileJson))) QEL_UNREADABLE("QelCADProfileSurface : profile");
  auto profile = std::make_shared<QelCADSketch>(profileJson);
  const std::optional<bool> removeVolume = QelReadFlag(json, "remove volume", true);
  if (!removeVolume) QEL_UNREADABLE("QelCADProfileSurface : remove volume");
  const auto upToSurface = ReadFlagPair(json, "up-To-Surface");
  if (!upToSurface) QEL_UNREADABLE("QelCADProfileSurface : up-To-Surface");
  const auto profileSupport = ReadFlagPair(json, "profile-Support");
  if (!profileSupport) QEL_UNREADABLE("QelCADProfileSurface : profile-Support");

  // These keys may be missing: the limit then keeps its default point, and a missing offset is
  // read as 0.
  WarnWhenMissing(json, FirstKeys.point);
  WarnWhenMissing(json, SecondKeys.point);
  WarnWhenMissing(json, FirstKeys.offset);
  WarnWhenMissing(json, SecondKeys.offset);
  const auto readLimit = [&](const LimitKeys& keys, bool isUpToSurface, bool isProfileSupport) {
    ProfileSurfaceLimitType limit;
    if (json.Exist(keys.point) && !QelReadVector(json, keys.point, limit.limitSurfacePoint))
      QEL_UNREADABLE("QelCADProfileSurface : " + std::string(keys.point) + "");
    double offset = 0;
    if (json.Exist(keys.offset) && FAILED(json.ReadDouble(keys.offset, offset)))
      QEL_UNREADABLE("QelCADProfileSurface : " + std::string(keys.offset) + "");
    // With neither flag set, the limit keeps its default mode and offset, though an unreadable
    // offset is still reported.
    if (!isUpToSurface && !isProfileSupport) return limit;
    // ProfileSupport wins when both flags are set, but the limiting feature is still read.
    limit.mode = isProfileSupport ? ProfileSupport : UpToSurface;
    limit.offset = offset;
    ZavJexJsonParser feature;
    if (!isUpToSurface || !json.Exist(keys.feature)) return limit;
    if (FAILED(json.ReadObject(keys.feature, feature)))
      QEL_UNREADABLE("QelCADProfileSurface : " + std::string(keys.feature) + "");
    // Without the solid key a default feature is made, so the limit still counts as having one and
    // QelCADFeatureTree::updateConstraintFeatures can put the preceding feature in its place.
    limit.limitingFeature = feature.Exist("solid") ? std::make_shared<QelCADFeature_3D>(feature)
                                                   : std::make_shared<QelCADFeature_3D>();  // splits don't tell
    return limit;
  };
  std::pair limits(readLimit(FirstKeys, upToSurface->first, profileSupport->first),
                   readLimit(SecondKeys, upToSurface->second, profileSupport->second));

  // Nothing reads the JSON from here on, so an exception above leaves this object unchanged.
  isSolid(base.isSolid());
  _Profile = std::move(profile);
  _RemoveVolume = *removeVolume;
  _Limits = std::move(limits);
}

// The derived classes read themselves in their constructors. QelCADFeatureTree::importFromJson
// lists the same three types, so a new one has to be added in both places.
std::shared_ptr<QelCADProfileSurface> QelCADProfileSurface::getCADProfileSurfaceFromJson(const ZavJexJsonParser& json) {
  std::string type;
  json.ReadString("type", type);
  if (type == "extrude") return std::make_shared<QelCADExtrude>(json);
  if (type == "revolve") return std::make_shared<QelCADRevolve>(json);
  if (type == "sweep") return std::make_shared<QelCADSimpleSweep>(json);
  QEL_THROW("Feature is not handled.");
}
