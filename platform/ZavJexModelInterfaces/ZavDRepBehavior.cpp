/*
 * Saves the behaviour of an operator to a stream and restores it. Write and Read are mirror
 * images: a flag tells whether there is a behaviour, a second one whether it has a context, and
 * the fields follow in a fixed order. A change to one of the two needs the same change in the
 * other. What Read returns is a plain pointer into an object that the keeper owns, so it is valid
 * as long as the keeper holds that object.
 */
#include "ZavDRepBehavior.h"

#include "ZavDeclarativeContext.h"
#include "ZavHoxVirtual.h"
#include "ZavMathStream.h"

void ZavDRepBehavior::Write(const ZavDRepBehavior* behavior, ZavMathStream& stream) {
  stream.WriteBoolean(behavior != nullptr, "HasBehavior");
  if (!behavior) return;
  stream.WriteLong(behavior->GetDeclarativeApplication(), "Application");
  stream.WriteLong(behavior->GetDeclarativeOriginModeler(), "OriginModeler");
  stream.WriteDouble(behavior->GetMergeTolerance(), "MergeTolerance");
  const ZavDeclarativeContext* context = behavior->GetDeclarativeContext();
  stream.WriteBoolean(context != nullptr, "HasContext");
  if (!context) return;
  stream.WriteLong(context->GetIndustry(), "Industry");
  // The keys Low and High repeat for all three ranges, so only the order tells them apart: fillet
  // radius, chamfer distance, chamfer angle.
  for (const auto& range : {context->GetFilletRadius(), context->GetChamferDist(), context->GetChamferAngle()})
    stream.WriteDouble(range.low, "Low"), stream.WriteDouble(range.high, "High");
}

namespace {
// The behaviour points to the context next to it, so both live and die together. The base class
// lets the keeper own them without knowing this type.
struct RecordedBehavior : ZavHoxVirtual {
  ZavDeclarativeContext context;
  ZavDRepBehavior behavior;
};
}  // namespace

ZavDRepBehavior* ZavDRepBehavior::Read(ZavMathStream& stream, ZavSoftwareConfiguration* configuration,
                                       std::unique_ptr<ZavHoxVirtual>& keeper) {
  bool isThere = false, hasContext = false;
  // The keeper is left untouched here and still holds whatever it held before.
  if (!stream.ReadBoolean(isThere, "HasBehavior") || !isThere) return nullptr;
  auto recorded = std::make_unique<RecordedBehavior>();
  std::int32_t application = 0, origin = 0, industry = 0;
  double tolerance = 0;
  stream.ReadLong(application, "Application");
  stream.ReadLong(origin, "OriginModeler");
  stream.ReadDouble(tolerance, "MergeTolerance");
  ZavDeclarativeContext& context = recorded->context;
  if (stream.ReadBoolean(hasContext, "HasContext") && hasContext) {
    stream.ReadLong(industry, "Industry");
    // Init comes before the setters, so that the recorded limits have the last word.
    context.Init(industry, configuration);
    const auto read = [&](const char* key) {
      double value = 0;
      stream.ReadDouble(value, key);
      return value;
    };
    // The comma operator evaluates from left to right, which guarantees that the low value is read
    // before the high one.
    context.SetFilletRadiusMin(read("Low")), context.SetFilletRadiusMax(read("High"));
    context.SetChamferDistMin(read("Low")), context.SetChamferDistMax(read("High"));
    context.SetChamferAngleMin(read("Low")), context.SetChamferAngleMax(read("High"));
  }
  recorded->behavior = ZavDRepBehavior(hasContext ? &context : nullptr, application, origin);
  recorded->behavior.SetMergeTolerance(tolerance);
  // Taken before the move, after which `recorded` is empty. Only the ownership moves; the object
  // keeps its address.
  ZavDRepBehavior* behavior = &recorded->behavior;
  keeper = std::move(recorded);
  return behavior;
}
