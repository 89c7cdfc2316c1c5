/*
 * Compares the faces of a body before and after an edit, to tell whether they turned, stayed or
 * left their surface. Images of a face come from the change report, and directions are outward
 * normals, which only flat faces have here.
 */
#include "JudgedEdit.h"

#include "ZavLiveBody.h"
#include "ZavMathPlane.h"

JudgedEdit::JudgedEdit(ZavPersistentBody& input, ZavPersistentBody& result, const Expectation& expected)
    : change(input, result),
      before(change.GetBefore()),
      after(change.GetAfter()),
      live(before.GetLiveBody()),
      expected(expected) {}

// Flat free forms may fold back beyond their ends: their middle tells.
std::optional<ZavMathVector> JudgedEdit::DirectionOf(const ZavFace* face, const ZavBody& body) {
  ZavMathPlane plane;
  ZavMathVector normal;
  if (!face->GetSurface()->GetPlane(plane) ||
      !body.GetOutwardNormal(face, face->GetSurface()->GetLimits().GetMiddle(), normal))
    return {};
  return normal;
}

std::optional<JudgedEdit::FlatMove> JudgedEdit::FlatMoveOf(const ZavFace* face) const {
  const std::optional<ZavMathVector> normal = DirectionOf(face, before), shift = expected.ShiftOf(face);
  // The third value is the signed way along the normal: normal (0, 0, 1) and shift (3, 0, -2) give
  // -2, so the face sinks by 2 and its sideways part doesn't count.
  return normal && shift ? std::optional(FlatMove{*normal, *shift, normal->Dot(*shift)}) : std::nullopt;
}

bool JudgedEdit::HasTurned(const ZavFace* face) const {
  // As a cosine this allows for about 4.5e-5 radians of noise.
  constexpr double Same = 1 - 1e-9;
  const std::optional<ZavMathVector> from = DirectionOf(face, before);
  const Faces now = change.ImagesOf(Faces{const_cast<ZavFace*>(face)});
  // Only the first image is compared, as these lists count from 1. A face that is gone or isn't
  // flat doesn't count as turned.
  const std::optional<ZavMathVector> to = from && !now.IsEmpty() ? DirectionOf(now[1], after) : std::nullopt;
  return to && from->Dot(*to) < Same;
}

bool JudgedEdit::HasStayed(ZavFace* face) const {
  const Faces& now = change.ImagesOf(face);
  const auto isThere = [&](const ZavFace* image) { return image->GetSurface()->IsSameAs(face->GetSurface()); };
  return !now.IsEmpty() && std::all_of(now.begin(), now.end(), isThere);
}

bool JudgedEdit::HasLeft(ZavFace* face) const {
  const Faces& now = change.ImagesOf(face);
  const auto isThere = [&](const ZavFace* image) { return image->GetSurface()->IsSameAs(face->GetSurface()); };
  // Not the opposite of HasStayed: with one image on the old surface and one elsewhere, or with no
  // image, both are false.
  return !now.IsEmpty() && std::none_of(now.begin(), now.end(), isThere);
}
