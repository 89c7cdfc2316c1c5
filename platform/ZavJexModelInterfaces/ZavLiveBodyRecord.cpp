// The declarative representation in a record. Manifolds that several bodies share are written with the first one.

#include <set>

#include "ZavBody.h"
#include "ZavCellManifoldGroup.h"
#include "ZavError.h"
#include "ZavFormManifoldAttribute.h"
#include "ZavGeoFactoryKernel.h"
#include "ZavLiveBody.h"
#include "ZavOffsetManifoldAttribute.h"
#include "ZavOperatorRecord.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavSheetManifoldAttribute.h"
#include "ZavThinWallDraftGroupManifoldAttribute.h"

namespace {

// Goes into the header on writing; on reading, the version found there decides which fields are
// expected. A new field needs a higher number here and a test of the version in ReadMeaning, or
// older records would be read out of step.
constexpr int Version = 2;

// Does not return, which is why ReadMeaning and MakeAttribute may end with a call of it instead of
// a value.
[[noreturn]] void Refuse(const char* reason) {
  ZavHoxInputError error("DamagedRecord");
  error.AddParameter(reason);
  throw error;
}

using Fields = ZavOperatorRecord;

void ExchangeManifolds(Fields& fields, ZavListPtrZavCellManifold& manifolds) {
  // Writes or reads, depending on how the fields were constructed. The test for null follows the
  // exchange so that it also covers a list that has just been read.
  fields.Objects(manifolds);
  if (manifolds.Contains(nullptr)) Refuse("feature on a missing cell manifold");
}

void Exchange(Fields& fields, ZavBoneFillet::Definition& fillet) {
  // One function serves both directions, which keeps the order of the fields the same in both. On
  // writing, the list is filled here from the definition; on reading, the definition comes in
  // empty and the list is filled by the exchange below.
  std::vector<double> local;  // position, radius and point, one after the other
  for (const auto& [position, radius, at] : fillet.localRadii)
    local.insert(local.end(), {position, radius, at.GetX(), at.GetY(), at.GetZ()});
  ExchangeManifolds(fields, fillet.firstSupports), ExchangeManifolds(fields, fillet.secondSupports),
      ExchangeManifolds(fields, fillet.over);
  fields.Any(fillet.radius), fields.Any(local);
  fields.Any(fillet.kind), fields.Any(fillet.convexity), fields.Any(fillet.radiusType), fields.Any(fillet.sectionType);
  fields.Any(fillet.sectionParameter);
  constexpr size_t Each = 5;
  // Must come before the loop, which advances by five and stops only exactly at the end. Two local
  // radii give 10 values and pass; 12 values leave a remainder of 2 and are refused, where the
  // loop would have stepped over the end.
  if (local.size() % Each) Refuse("radii without places");
  // On writing the radii are still in the definition, and without this they would be there twice
  // after the loop.
  fillet.localRadii.clear();
  for (auto it = local.begin(); it != local.end(); it += Each)
    fillet.localRadii.push_back({it[0], it[1], {it[2], it[3], it[4]}});
}

void Exchange(Fields& fields, ZavBoneChamfer::Definition& chamfer) {
  // Serves both directions like the exchange for fillets, so a change of the order here changes
  // writing and reading together.
  ExchangeManifolds(fields, chamfer.firstSupports), ExchangeManifolds(fields, chamfer.secondSupports);
  fields.Any(chamfer.type), fields.Any(chamfer.firstValue), fields.Any(chamfer.secondValue),
      fields.Any(chamfer.convexity);
}

void WriteMeaning(ZavMathStream& stream, ZavDeclarativeManifold& manifold) {
  // The type is not written here: Write puts it into the record before, and ReadMeaning picks its
  // branch by it. Apart from fillets and chamfers, which share an Exchange, the order of the
  // fields in a branch has to be kept equal to that in ReadMeaning by hand.
  Fields fields(stream);
  if (const auto* canonic = ZavCast<ZavCanonicManifold>(&manifold)) {
    // The values are copied into variables because the same calls also fill their argument on
    // reading, so they need something they can write to.
    ZavMathAxis axis = canonic->GetAxis();
    double radius = canonic->GetRadius(), second = canonic->GetSecondValue();
    bool mayBeButton = canonic->MayBeButton();
    fields.Any(axis), fields.Any(radius), fields.Any(second), fields.Any(mayBeButton);
  } else if (const ZavBoneFillet* fillet = manifold.GetAsBoneFillet()) {
    // A copy, since Exchange empties and rebuilds the local radii of the definition it is given.
    auto definition = fillet->GetDefinition();
    Exchange(fields, definition);
  } else if (const ZavJointFillet* joint = manifold.GetAsJointFillet()) {
    ZavListPtrZavCellManifold bones, others;
    // Runs parallel to the bones, one type for each; ReadMeaning refuses the record when the
    // numbers differ.
    std::vector<int> types;
    joint->GetAdjacentBones(bones, types);
    joint->GetAdjacentOthers(others);
    ExchangeManifolds(fields, bones), fields.Any(types), ExchangeManifolds(fields, others);
  } else if (const ZavBoneChamfer* chamfer = manifold.GetAsBoneChamfer()) {
    auto definition = chamfer->GetDefinition();
    Exchange(fields, definition);
  } else if (const ZavDraftManifold* draft = manifold.GetAsDraftManifold()) {
    ZavListPtrZavCellManifold neutral = draft->GetNeutralCellManifolds();
    ZavMathVector pulling = draft->GetPullingDirection();
    double angle = draft->GetDraftAngle();
    ExchangeManifolds(fields, neutral), fields.Any(pulling), fields.Any(angle);
    // The flag precedes the optional values, so the reader knows whether a direction and an angle
    // follow or the next flag does.
    bool known = draft->GetUndrafted().has_value();
    fields.Any(known);
    if (known) {
      ZavMathVector direction = draft->GetUndrafted()->direction;
      double before = draft->GetUndrafted()->angle;
      fields.Any(direction), fields.Any(before);
    }
    // Comes last in the branch, because records of version 1 end before this flag and the fields
    // in front of it keep their places.
    bool isOnPlane = draft->GetNeutralPlane().has_value();
    fields.Any(isOnPlane);
    if (isOnPlane) {
      ZavMathPoint origin = draft->GetNeutralPlane()->GetOrigin();
      ZavMathVector normal = draft->GetNeutralPlane()->GetNormal();
      fields.Any(origin), fields.Any(normal);
    }
  } else {
    ZAV_THROW(InvalidInternalData);  // a feature that would be lost
  }
}

std::shared_ptr<ZavDeclarativeManifold> ReadMeaning(ZavMathStream& stream, ZavGeoFactory* factory, int version,
                                                    int type, unsigned long tag, const ZavListPtrZavCellManifold& own) {
  Fields fields(stream, *factory, factory->GetKernel().readScale);  // contextual ones are enlarged as a whole
  // Asked by kinship and not in the switch below, since a canonic manifold may be of several
  // types. The exact type is handed on to the constructor.
  if (ZavIsATypeOf(type, ZavTypeId_CanonicManifold)) {
    ZavMathAxis axis;
    double radius = 0, second = 0;
    fields.Axis(axis), fields.Length(radius, "");
    // The radius has to be read before, as it decides how the second value is taken: with a radius
    // of 0 as a plain number, otherwise as a length like the radius itself.
    radius ? fields.Length(second, "") : fields.Double(second, "");  // of a cone, an angle
    auto canonic = std::make_shared<ZavCanonicManifold>(factory, tag, own, type, axis, radius, second);
    // Version 1 did not hold this field, so its manifolds get true. Reading it regardless would
    // consume whatever comes next in the record.
    bool mayBeButton = true;
    if (version >= 2) fields.Any(mayBeButton);
    canonic->SetMayBeButton(mayBeButton);
    return canonic;
  }
  switch (type) {
    case ZavTypeId_BoneFillet: {
      ZavBoneFillet::Definition definition;
      Exchange(fields, definition);
      return std::make_shared<ZavBoneFillet>(factory, tag, own, definition);
    }
    case ZavTypeId_JointFillet: {
      ZavListPtrZavCellManifold bones, others;
      std::vector<int> types;
      ExchangeManifolds(fields, bones), fields.Any(types), ExchangeManifolds(fields, others);
      // Bones and types are matched by position: three bones with two types would leave the third
      // without one.
      if (static_cast<int>(types.size()) != bones.Size()) Refuse("corner with wrong ribbons");
      return std::make_shared<ZavJointFillet>(factory, tag, own, bones, types, others);
    }
    case ZavTypeId_BoneChamfer: {
      ZavBoneChamfer::Definition definition;
      Exchange(fields, definition);
      return std::make_shared<ZavBoneChamfer>(factory, tag, own, definition);
    }
    case ZavTypeId_DraftManifold: {
      ZavListPtrZavCellManifold neutral;
      ZavMathVector pulling;
      double angle = 0;
      ExchangeManifolds(fields, neutral), fields.Any(pulling), fields.Any(angle);
      auto draft = std::make_shared<ZavDraftManifold>(factory, tag, own, neutral, pulling, angle);
      // Without the flag the draft keeps no undrafted state, which on writing again yields false
      // and no values.
      bool known = false;
      fields.Any(known);
      if (known) {
        ZavMathVector direction;
        double before = 0;
        fields.Any(direction), fields.Any(before);
        draft->SetUndrafted(ZavDraftManifold::Undrafted{direction, before});
      }
      bool isOnPlane = false;
      // For a record of version 1 the flag stays false and nothing is consumed, so the stream
      // stands right at what follows the feature.
      if (version >= 2) fields.Any(isOnPlane);
      if (isOnPlane) {
        ZavMathPoint origin;
        ZavMathVector normal;
        fields.Any(origin), fields.Any(normal);
        draft->SetNeutralPlane(ZavMathPlane(origin, normal));
      }
      return draft;
    }
    default:
      Refuse("feature of no kind");
  }
}

// Attributes by their names in records.
template <class T>
SharedPtr<ZavManifoldAttribute> Make() {
  return SharedPtr<ZavManifoldAttribute>::Take(new T);
}
// Makes an attribute of one class after the other and keeps the first whose own name equals the
// one in the record; the rest are released as the loop goes on. A class missing from this table
// can be written but not read back, so a new one has to be entered here.
SharedPtr<ZavManifoldAttribute> MakeAttribute(const std::string& name) {
  static constexpr SharedPtr<ZavManifoldAttribute> (*makers[])() = {
      &Make<ZavPatternManifoldSpecificationAttribute>,
      &Make<ZavPatternManifoldAttribute>,
      &Make<ZavPatternReferenceManifoldAttribute>,
      &Make<ZavOffsetManifoldSpecificationAttribute>,
      &Make<ZavOffsetManifoldAttribute>,
      &Make<ZavOffsetReferenceManifoldAttribute>,
      &Make<ZavOffsetLateralFacesManifoldAttribute>,
      &Make<ZavFormManifoldAttribute>,
      &Make<ZavThinWallDraftGroupManifoldAttribute>,
      &Make<ZavSheetManifoldAttribute>,
  };
  for (const auto make : makers)
    if (auto made = make(); name == made->GetName()) return made;
  Refuse("attribute of no kind");
}

void WriteGroup(ZavMathStream& stream, const ZavCellManifoldGroup& group) {
  // Layers are recorded by name and looked up in the catalogue on reading, so renaming a layer
  // makes older records with that name unreadable. The order of the entries must match ReadGroup.
  stream.WriteString(group.GetLayer()->GetName(), "Layer");
  stream.WriteObjects(group.GetCellManifolds(), "CellManifolds");
  stream.WriteObjects(group.GetChildren(), "Children");
  stream.WriteObjects(group.GetContextualCellManifolds(), "Context");
  ZavListVal<short> flags;
  for (short flag : group.GetContextualFlags()) flags.Append(flag);
  stream.Write(flags, "Flags");
  // The number goes first because the attributes differ in length and have no end mark; ReadGroup
  // counts it down.
  stream.WriteLong(static_cast<int>(group.GetManifoldAttributes().size()), "Attributes");
  for (const auto& attribute : group.GetManifoldAttributes()) ZavManifoldAttribute::WriteAttribute(stream, *attribute);
}

std::shared_ptr<ZavCellManifoldGroup> ReadGroup(ZavMathStream& stream, ZavGeoFactory* factory, unsigned long tag) {
  std::string layerName;
  ZavListPtrZavCellManifold own, context;
  ZavListPtrZavCellManifoldGroup children;
  ZavListVal<short> flags;
  stream.ReadString(layerName, "Layer");
  stream.ReadObjects(*factory, own, "CellManifolds");
  stream.ReadObjects(*factory, children, "Children");
  stream.ReadObjects(*factory, context, "Context");
  stream.Read(flags, "Flags");
  // An unknown name gives null, which is refused below with the missing manifolds and children,
  // before a group is built from them.
  const ZavCellManifoldGroupLayer* layer = ZavCellManifoldGroupLayerCatalog::FindLayer(layerName);
  if (!layer || own.Contains(nullptr) || children.Contains(nullptr) || context.Contains(nullptr))
    Refuse("group of missing things");
  auto group = std::make_shared<ZavCellManifoldGroup>(factory, tag, layer, own, children);
  group->SetContextualCellManifolds(context, {flags.begin(), flags.end()});
  for (int left = stream.ReadCount("Attributes"); left > 0; --left)
    group->SetManifoldAttribute(ZavManifoldAttribute::ReadAttribute(stream, *factory).get());
  return group;
}

// What the features were recognised for, where somebody said: edits for another purpose recognise them again.
void Exchange(Fields& fields, std::optional<ZavLiveBody::Options>& options) {
  fields.OptionalSection(options.has_value(), "RecognisedFor", [&] {
    // With empty options this starts from zeros, which reading then replaces. The assignment at
    // the end stores the result; on writing it puts back the same values.
    ZavLiveBody::Options known = options.value_or(ZavLiveBody::Options{});
    fields.Any(known.application), fields.Any(known.originModeler), fields.Any(known.industry);
    options = known;
  });
}

// Kept across all bodies of one Read, so a manifold that two bodies name becomes one object that
// both of them own.
template <class T>
using ByTag = std::map<std::uint64_t, std::shared_ptr<T>>;

// The manifold with the next tag of the record: one that came before, or what `make` reads.
template <class T, class Make>
std::shared_ptr<T> ReadShared(ZavMathStream& stream, const ZavGeoFactory& factory, ByTag<T>& known, Make make) {
  std::uint64_t tag = 0;
  stream.ReadULong(tag, "Tag");
  // A new tag gets an empty entry here, which tells a first meeting from a later one. The
  // reference stays valid while the manifold is read, as a map does not move its entries.
  std::shared_ptr<T>& manifold = known[tag];
  // Has to come before the test against the factory. If tag 7 was read with the first body and the
  // second names it too, the same object is returned and nothing more is consumed, just as Write
  // put only the tag there.
  if (manifold) return manifold;
  // Tag 0 names nothing, and a tag the factory already knows belongs to another object that the
  // new manifold would clash with.
  if (!tag || factory.FindByTag(tag)) Refuse("tags that do not fit");
  return manifold = make(tag);
}

}  // namespace

void ZavManifoldAttribute::WriteAttribute(ZavMathStream& stream, const ZavManifoldAttribute& attribute) {
  // The name comes first, since the reader must know which class to make before that class can
  // read its own data.
  stream.WriteString(attribute.GetName(), "Attribute");
  attribute.Write(stream);
}

SharedPtr<ZavManifoldAttribute> ZavManifoldAttribute::ReadAttribute(ZavMathStream& stream,
                                                                    const ZavGeoFactory& factory) {
  std::string name;
  stream.ReadString(name, "Attribute");
  // Made empty by name, then filled by its own Read; an unknown name has thrown by then.
  SharedPtr<ZavManifoldAttribute> attribute = MakeAttribute(name);
  attribute->Read(stream, factory);
  return attribute;
}

void ZavLiveBody::Write(const ZavListPtrZavBody& bodies, ZavMathStream& stream) {
  stream.OpenWriteStreamHeader(Version, "Representations");
  // Holds cell manifolds, features and groups alike, by address. The first body that names one
  // writes its contents, later ones just the tag, and ReadShared relies on exactly that.
  std::set<const ZavManifold*> written;
  for (const ZavBody* body : bodies) {
    const ZavLiveBody* live = body->GetLiveBody();
    // Bodies without a representation take up this flag and nothing else, and the second pass
    // leaves them out in both Write and Read.
    stream.WriteBoolean(live != nullptr, "Represented");
    if (!live) continue;
    stream.WriteLong(live->_Industry, "Industry");
    // Cell manifolds precede the features, because a feature names its cell manifolds and the
    // reader must be able to find them by then.
    stream.WriteLong(static_cast<int>(live->_CellManifolds.size()), "CellManifolds");
    for (const auto& manifold : live->_CellManifolds) {
      stream.WriteObject(manifold.get(), "Tag");
      if (written.insert(manifold.get()).second) stream.WriteObjects(manifold->GetCells(), "Cells");
    }
    stream.WriteLong(static_cast<int>(live->_DeclarativeManifolds.size()), "Features");
    for (const auto& manifold : live->_DeclarativeManifolds) {
      stream.WriteObject(manifold.get(), "Tag");
      if (!written.insert(manifold.get()).second) continue;
      stream.WriteLong(manifold->GetType(), "Type");
      stream.WriteObjects(manifold->GetCellManifolds(), "CellManifolds");
      WriteMeaning(stream, *manifold);
    }
  }
  // Groups may refer to the features of other bodies, so they come last.
  for (const ZavBody* body : bodies)
    if (const ZavLiveBody* live = body->GetLiveBody()) {
      stream.WriteLong(static_cast<int>(live->_Groups.size()), "Groups");
      for (const auto& group : live->_Groups) {
        stream.WriteObject(group.get(), "Tag");
        if (written.insert(group.get()).second) WriteGroup(stream, *group);
      }
      // Labels follow the groups of the same body, so that a label may name a group as well as a
      // feature.
      stream.WriteLong(static_cast<int>(live->_Labels.size()), "Labels");
      for (const Label& label : live->_Labels) {
        ZavListVal<int> keys;
        for (int key : label.parameterKeys) keys.Append(key);
        stream.WriteString(label.name, "Name");
        stream.WriteObject(label.manifold, "Manifold");
        stream.Write(keys, "Parameters");
      }
      // A copy, as Exchange assigns to its argument and the representation is constant here.
      auto options = live->_Options;
      Fields fields(stream);
      Exchange(fields, options);
    }
  stream.CloseWriteStreamHeader();
}

void ZavLiveBody::Read(const ZavListPtrZavBody& bodies, ZavMathStream& stream) {
  // The record does not say which body an entry belongs to, so the bodies must be given in the
  // same number and order as to Write.
  const int version = stream.OpenReadStreamHeader(Version, "Representations");
  ByTag<ZavCellManifold> cellManifolds;
  ByTag<ZavDeclarativeManifold> features;
  for (ZavBody* body : bodies) {
    bool represented = false;
    stream.ReadBoolean(represented, "Represented");
    if (!represented) continue;
    ZavGeoFactory* factory = body->GetFactory();
    // Filled on its own and handed to the body after its features are read. A refusal before that
    // discards it, and this body does not receive a half-read representation.
    auto live = std::make_unique<ZavLiveBody>(body);
    stream.ReadLong(live->_Industry, "Industry");
    std::int32_t count = 0;
    stream.ReadLong(count, "CellManifolds");
    for (int i = 0; i < count; ++i)
      live->AddCellManifold(ReadShared(stream, *factory, cellManifolds, [&](unsigned long tag) {
        ZavListPtrZavCell cells;
        stream.ReadObjects(*factory, cells, "Cells");
        // Without cells the manifold would have no entry in the index of the representation and
        // could not be found from the body.
        if (cells.IsEmpty() || cells.Contains(nullptr)) Refuse("cell manifold without cells");
        return std::make_shared<ZavCellManifold>(factory, tag, cells);
      }));
    stream.ReadLong(count = 0, "Features");
    for (int i = 0; i < count; ++i)
      live->AddDeclarativeManifold(ReadShared(stream, *factory, features, [&](unsigned long tag) {
        std::int32_t type = 0;
        ZavListPtrZavCellManifold own;
        stream.ReadLong(type, "Type");
        stream.ReadObjects(*factory, own, "CellManifolds");
        if (own.IsEmpty() || own.Contains(nullptr)) Refuse("feature without faces");
        std::shared_ptr<ZavDeclarativeManifold> feature = ReadMeaning(stream, factory, version, type, tag, own);
        const double scale = factory->GetKernel().readScale;
        if (scale != 1) feature->Transform(ZavMathTransformation(ZavMathPoint(), scale));
        return feature;
      }));
    body->SetLiveBody(std::move(live));
  }
  // A second pass over the bodies, started once all their features exist, since a group of the
  // first body may refer to those of the last.
  ByTag<ZavCellManifoldGroup> groups;
  for (ZavBody* body : bodies)
    if (ZavLiveBody* live = body->GetLiveBody()) {
      for (int left = stream.ReadCount("Groups"); left > 0; --left)
        live->AddGroup(ReadShared(stream, *body->GetFactory(), groups,
                                  [&](unsigned long tag) { return ReadGroup(stream, body->GetFactory(), tag); }));
      for (int left = stream.ReadCount("Labels"); left > 0; --left) {
        Label label{};
        ZavListVal<int> keys;
        stream.ReadString(label.name, "Name");
        // Looked up in the factory and not in the maps, because the label does not say whether it
        // names a feature, a group or a cell manifold.
        label.manifold = stream.ReadObject<ZavManifold>(*body->GetFactory(), "Manifold");
        stream.Read(keys, "Parameters");
        label.parameterKeys.assign(keys.begin(), keys.end());
        if (!label.manifold) Refuse("name of a missing feature");
        live->_Labels.push_back(std::move(label));
      }
      Fields fields(stream, *body->GetFactory());
      Exchange(fields, live->_Options);
    }
  stream.CloseReadStreamHeader();
}
