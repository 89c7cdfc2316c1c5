/*
 * Takes the description of a recognised feature through changes of its body and through a stream.
 * The six lists of faces are treated alike by way of one table of member pointers. Write and Read
 * have to handle the same items in the same order.
 */
#include "ZavFormManifoldAttribute.h"

#include <algorithm>

#include "ZavGeoFactoryKernel.h"
#include "ZavMathTransformation.h"
#include "ZavOperatorRecord.h"

using Form = ZavFormManifoldAttribute::Form;
// This order is also the order in the stream. The lists have one type, so after a swap older
// records would still load, but with walls and supports, say, exchanged.
static constexpr ZavListPtrZavCellManifold Form::*Lists[] = {&Form::walls, &Form::supports,    &Form::exits,
                                                             &Form::ends,  &Form::transitions, &Form::limits};

SharedPtr<ZavManifoldAttribute> ZavFormManifoldAttribute::CreateImage(const Follow& follow) const {
  // Holds when each manifold of the list has itself as its only image; one that is split, replaced
  // or gone breaks it, and the attribute then gets no image. An empty list passes.
  const auto isSame = [&](auto list) {
    return std::all_of((_Form.*list).begin(), (_Form.*list).end(), [&](ZavCellManifold* manifold) {
      ZavListPtrZavCellManifold images;
      follow(manifold, images);
      return images == ZavListPtrZavCellManifold{manifold};
    });
  };
  return std::all_of(std::begin(Lists), std::end(Lists), isSame) ? ZavManifoldAttribute::CreateImage(follow)
                                                                 : SharedPtr<ZavManifoldAttribute>();
}

void ZavFormManifoldAttribute::Write(ZavMathStream& stream) const {
  ZavListVal<double> radii;
  for (double radius : _Form.radii) radii.Append(radius);
  stream.WriteLong(_Form.kind, "Kind");
  stream.Write(_Form.axis, "Axis");
  stream.WriteDouble(_Form.depth, "Depth");
  stream.WriteDouble(_Form.angle, "Angle");
  stream.Write(radii, "Radii");
  stream.WriteObjects(_Form.contour, "Contour");
  for (auto list : Lists) stream.WriteObjects(_Form.*list);
}

void ZavFormManifoldAttribute::Read(ZavMathStream& stream, const ZavGeoFactory& factory) {
  ZavOperatorRecord scaled(stream, factory, factory.GetKernel().readScale);
  std::int32_t kind = Hole;
  ZavListVal<double> radii;
  stream.ReadLong(kind, "Kind");
  stream.Read(_Form.axis, "Axis");
  // Lengths follow the scale of the reading factory, angles and directions do not. At a scale of
  // 10 an origin at x = 3 moves to 30 and a radius of 2 becomes 20.
  _Form.axis.SetOrigin(ZavMathTransformation(ZavMathPoint(), scaled.GetScale()) * _Form.axis.GetOrigin());
  scaled.Length(_Form.depth, "Depth");
  stream.ReadDouble(_Form.angle, "Angle");
  stream.Read(radii, "Radii");
  stream.ReadObjects(factory, _Form.contour, "Contour");
  // A number outside the enum goes to its nearer end: -1 becomes Hole, 12 becomes Logo.
  _Form.kind = static_cast<Kind>(std::clamp<std::int32_t>(kind, Hole, Logo));
  _Form.radii.assign(radii.begin(), radii.end());
  for (double& radius : _Form.radii) radius *= scaled.GetScale();
  _Form.contour.RemoveNulls();
  for (auto list : Lists) {
    stream.ReadObjects(factory, _Form.*list);
    (_Form.*list).RemoveNulls();
  }
}
