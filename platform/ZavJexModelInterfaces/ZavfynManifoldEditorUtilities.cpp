/*
 * Turns the values of a feature, or of a pattern or offset group, into a flat list of editable
 * parameters, and writes such a list to a record or reads it back. One CreateParameters picks the
 * first feature kind that fits, the other looks at the group's attribute first and at offsets
 * second. Parameters that share a key are told apart by an id, which is set on the entry just
 * added, so SetId has to follow its own Add directly.
 */
#include "ZavfynManifoldEditorUtilities.h"

#include "ZavCellManifoldOffsetNavigator.h"
#include "ZavLiveBody.h"
#include "ZavManifoldLocalRadius.h"
#include "ZavOperatorRecord.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavRiloFilletUtilities.h"

using Key = ZavManifoldParameter::Key;

template <class T, class... Values>
static void Add(ZavfynManifoldEditorUtilities::Parameters& parameters, const Values&... values) {
  parameters.push_back(SharedPtr<ZavManifoldParameter>::Take(new T(values...)));
}

ZavfynManifoldEditorUtilities::Parameters ZavfynManifoldEditorUtilities::CreateParameters(
    ZavDeclarativeManifold* feature) {
  Parameters parameters;
  if (const ZavBoneFillet* fillet = feature ? feature->GetAsBoneFillet() : nullptr) {
    // A fillet whose radius varies has no single value to offer; it shows up through its local
    // radii alone.
    if (fillet->IsConstant()) Add<ZavManifoldValue>(parameters, Key::FilletRadius, feature, fillet->GetRadius());
    Add<ZavManifoldIntValue>(parameters, Key::FilletRadiusType, feature, fillet->GetDefinition().radiusType);
    Add<ZavManifoldIntValue>(parameters, Key::FilletSectionType, feature, fillet->GetDefinition().sectionType);
    for (const auto& local : ZavRiloFilletUtilities::GetLocalRadii(fillet)) {
      Add<ZavManifoldHValue>(parameters, Key::FilletLocalRadius, feature, local->GetRadius(), local->GetLocation());
      parameters.back()->SetId(local->GetSpecId());
      // Spec ids count from 1 and the definition's list from 0, so id 1 reads localRadii[0].
      const double ratio = fillet->GetDefinition().localRadii[local->GetSpecId() - 1].position;
      if (ratio <= 0 || ratio >= 1) continue;  // the ends stay where they are
      Add<ZavManifoldValue>(parameters, Key::FilletLocalRatio, feature, ratio);
      parameters.back()->SetId(local->GetSpecId());
      const double length = ZavRiloFilletUtilities::ComputeLength(fillet);
      // The same place as the ratio, told as a length: ratio 0.25 on a fillet 40 long gives 10.
      // Radius, ratio and distance carry one id, which ties them to the same local radius.
      Add<ZavManifoldValue>(parameters, Key::FilletLocalDistance, feature, ratio * length);
      parameters.back()->SetId(local->GetSpecId());
    }
    // The round back of a wall is as wide as the wall.
    if (ZavRiloFilletUtilities::IsBackOfWall(fillet))
      for (const auto& parameter : parameters) parameter->SetEditable(false);
  } else if (const ZavBoneChamfer* chamfer = feature ? feature->GetAsBoneChamfer() : nullptr) {
    Add<ZavManifoldValue>(parameters, Key::ChamferFirst, feature, chamfer->GetDefinition().firstValue);
    Add<ZavManifoldValue>(parameters, Key::ChamferSecond, feature, chamfer->GetDefinition().secondValue);
  } else if (const ZavDraftManifold* draft = feature ? feature->GetAsDraftManifold() : nullptr) {
    Add<ZavManifoldValue>(parameters, Key::DraftAngle, feature, draft->GetDraftAngle());
    Add<ZavManifoldVector>(parameters, Key::DraftDirection, feature, ZavMathVector(draft->GetPullingDirection()));
  } else if (const auto* canonic = ZavCast<ZavCanonicManifold>(feature)) {
    // A plane's offset starts at 0 because it tells a move from where the plane now stands. Other
    // surfaces give a radius only when it is positive and their second value is 0; the rest give
    // no parameter.
    if (canonic->IsPlane())
      Add<ZavManifoldValue>(parameters, Key::PlaneOffset, feature, 0.0);
    else if (canonic->GetRadius() > 0 && canonic->GetSecondValue() == 0)
      Add<ZavManifoldValue>(parameters, canonic->IsSphere() ? Key::SphereRadius : Key::CylinderRadius, feature,
                            canonic->GetRadius());
  }
  return parameters;
}

ZavfynManifoldEditorUtilities::Parameters ZavfynManifoldEditorUtilities::CreateParameters(const ZavLiveBody* liveBody,
                                                                                          ZavCellManifoldGroup* group) {
  Parameters parameters;
  ZavDeclarativeManifold* const none = nullptr;
  if (const auto* pattern = group ? group->GetManifoldAttribute<ZavPatternManifoldSpecificationAttribute>() : nullptr) {
    Add<ZavManifoldIntValue>(parameters, Key::PatternCount, none, int(pattern->GetNumberOfInstances()), group);
    if (pattern->GetPatternType() == ZavPatternManifoldSpecificationAttribute::Translation)
      Add<ZavManifoldVector>(parameters, Key::PatternVector, none, pattern->GetTranslation(), group);
    if (const auto grid = pattern->GetGrid())
      for (const unsigned way : {1u, 2u}) {
        // Both vectors have the same key, so the id tells them apart: 1 leads along a row, 2 to
        // the next row.
        Add<ZavManifoldVector>(parameters, Key::PatternVector, none, way == 1 ? grid->inRow : grid->toNextRow, group);
        parameters.back()->SetId(way);
      }
    if (pattern->GetPatternType() == ZavPatternManifoldSpecificationAttribute::Rotation)
      Add<ZavManifoldValue>(parameters, Key::PatternValue, none, pattern->GetAngle(), group);
    for (short i = 0; i < pattern->GetNumberOfInstances(); ++i) {
      // Switched off or missing instances get a parameter too, so that their status can be edited.
      // Ids are one higher than the instance: the reference's place, instance 0, has id 1.
      const ZavPatternActivationInstanceStructure instance(i, pattern->GetInstanceActivationStatus(i));
      Add<ZavManifoldPatternActivationInstanceValue>(parameters, Key::PatternActivation, none, instance, group);
      parameters.back()->SetId(static_cast<unsigned>(i) + 1);
    }
  } else if (liveBody && ZavCellManifoldOffsetNavigator::IsOffset(group)) {
    // The navigator wants a body that is not const; here it is only asked for its values.
    const ZavCellManifoldOffsetNavigator offset(const_cast<ZavLiveBody*>(liveBody), group);
    for (short skin = 0; skin < offset.GetNumberOfSkins(); ++skin) {
      // Skipped skins leave gaps in the ids: if only skins 0 and 2 have an offset, the ids are 1
      // and 3, so an id still leads back to its skin.
      if (offset.IsNullOffset(skin)) continue;
      Add<ZavManifoldValue>(parameters, Key::OffsetThickness, none, offset.GetOffsetValue(skin), group);
      parameters.back()->SetId(static_cast<unsigned>(skin) + 1);
    }
  }
  return parameters;
}

void ZavfynManifoldEditorUtilities::RecordParameters(ZavOperatorRecord& record, Parameters& parameters) {
  // The same call serves both directions; the returned count matters only when reading.
  const int count = record.Count(static_cast<int>(parameters.size()), "NbModifiedParams");
  if (!record.IsReading()) {
    for (const auto& parameter : parameters) parameter->WriteParameter(record.GetStream());
    return;
  }
  parameters.clear();
  // Runs over the count that was written, not over what is kept, so a parameter without an owner
  // is still read past and the list may end up shorter.
  for (int i = 0; i < count; ++i)
    if (const auto read = ZavManifoldParameter::ReadParameter(record.GetStream(), *record.GetFactory())) {
      // Scaling comes after reading, as ReadParameter is not told the record's scale.
      read->Scale(record.GetScale());
      parameters.push_back(read);
    }
}
