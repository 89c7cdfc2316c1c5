/*
 * Holds the options for removing features and carries them through a stream with a version number.
 * Which kinds of groups may be removed is kept as one list of layers, and the question about
 * patterns is answered from that list. Writing uses the newest layout, while reading accepts each
 * earlier one and leaves the defaults where an old record has no value. The write and read methods
 * must therefore name the same fields in the same order.
 */
#include "ZavfynRemoveFeatureSettings.h"

#include "ZavGeoFactory.h"
#include "ZavHoxnull.h"
#include "ZavMathStream.h"
#include "ZavfynUtilDebug.h"

using Catalog = ZavCellManifoldGroupLayerCatalog;

// Patterns and advanced stamps may be removed from the start. This matters for old records, which
// do not carry the list and so keep these two.
ZavfynRemoveFeatureSettings::ZavfynRemoveFeatureSettings(int numOperatorId, ZavfynPersistentContext* context)
    : _Context(context),
      _NumOperatorId(numOperatorId),
      _AllowedGroups{Catalog::GetCellManifoldPatternLayer(), Catalog::GetCellManifoldAdvancedStampLayer()} {}

bool ZavfynRemoveFeatureSettings::GetAllowPatternRemoveRedo() const {
  // There is no flag beside the list, so the two cannot disagree.
  return _AllowedGroups.Contains(Catalog::GetCellManifoldPatternLayer());
}

void ZavfynRemoveFeatureSettings::SetAllowPatternRemoveRedo(bool allow) {
  if (allow)
    AllowGroupToRemove(Catalog::GetCellManifoldPatternLayer());
  else
    ForbidGroupToRemove(Catalog::GetCellManifoldPatternLayer());
}

// Sets just these four options. Straight removal, followers, simulation and the other modes keep
// their values.
void ZavfynRemoveFeatureSettings::SetMainOptions(bool minimumPropagation, bool keepAllSelected, bool allowFilletChamfer,
                                                 bool allowPattern) {
  _MinPropagation = minimumPropagation, _KeepAllSelectedFeatures = keepAllSelected;
  _AllowFilletChamferRemoveRedo = allowFilletChamfer;
  SetAllowPatternRemoveRedo(allowPattern);
}

// A new field goes at the end of the record together with a higher number here, and is read only
// from that version on. Otherwise older records would be read out of step.
static constexpr short RecordVersion = 4;

void ZavfynRemoveFeatureSettings::Stream(ZavMathStream& stream) const {
  // The header opened here must be closed at the end, and the reader opens and closes its own in
  // the same way.
  stream.OpenWriteStreamHeader(1, "");
  stream.WriteShort(RecordVersion, "RftSettingsVers");
  stream.WriteLong(_NumOperatorId, "_NumOperatorId");
  stream.WriteBoolean(_MinPropagation, "_MinPropagation");
  stream.WriteBoolean(_KeepAllSelectedFeatures, "_KeepAllSelectedFeatures");
  stream.WriteBoolean(_AllowFilletChamferRemoveRedo, "_AllowFilletChamferRemoveRedo");
  Catalog::StreamLayerList(stream, _AllowedGroups);
  stream.WriteBoolean(_StraightRemoval, "_StraightRemoval");
  stream.WriteBoolean(_FollowersCreation, "_FollowersCreation");
  stream.WriteBoolean(_SimulationMode, "_SimulationMode");
  stream.WriteObjects(_NotMandatory);
  stream.WriteBoolean(_DefeatureModePropagation, "_DefeatureModePropagation");
  stream.WriteBoolean(_MorvanexMode, "_MorvanexMode");
  stream.CloseWriteStreamHeader();
}

void ZavfynRemoveFeatureSettings::Unstream(ZavMathStream& stream, const ZavGeoFactory& manifolds) {
  stream.OpenReadStreamHeader(1, "");
  short version = -1;
  stream.ReadShort(version, "RftSettingsVers");
  // Version 5 would be refused here, and so is the initial -1 if no number was read. The header is
  // closed on this way out too, so that the stream stays in step for whoever reads next.
  if (version < 0 || version > RecordVersion) return ZavHoxnull(), stream.CloseReadStreamHeader();  // the defaults stay
  // A record of version 0 holds nothing but its number.
  if (version >= 1) {
    stream.ReadLong(_NumOperatorId, "_NumOperatorId");
    stream.ReadBoolean(_MinPropagation, "_MinPropagation");
    stream.ReadBoolean(_KeepAllSelectedFeatures, "_KeepAllSelectedFeatures");
    stream.ReadBoolean(_AllowFilletChamferRemoveRedo, "_AllowFilletChamferRemoveRedo");
    bool allowPattern = true;  // no longer heeded
    if (version == 1) {
      // The value is read only to move past it, as the fields behind it would be misread
      // otherwise. The allowed groups stay as they were.
      stream.ReadBoolean(allowPattern, "_AllowPatternRemoveRedo");
    } else {
      _AllowedGroups.RemoveAll();  // a kind that was forbidden stays forbidden
      Catalog::UnstreamLayerList(stream, _AllowedGroups);
    }
    stream.ReadBoolean(_StraightRemoval, "_StraightRemoval");
    stream.ReadBoolean(_FollowersCreation, "_FollowersCreation");
    stream.ReadBoolean(_SimulationMode, "_SimulationMode");
    // The manifolds are looked up in the given factory and gathered in a local list first, then
    // added by the same method that other callers use.
    ZavListPtrZavManifold notMandatory;
    stream.ReadObjects(manifolds, notMandatory);
    AppendNotMandatoryManifoldsToRemove(notMandatory);
  }
  // A version 3 record ends after this field: it sets the defeature mode, and the last mode keeps
  // its default. A version 2 record sets neither.
  if (version >= 3) stream.ReadBoolean(_DefeatureModePropagation, "_DefeatureModePropagation");
  if (version >= 4) stream.ReadBoolean(_MorvanexMode, "_MorvanexMode");
  stream.CloseReadStreamHeader();
}

void ZavfynRemoveFeatureSettings::Dump(ZavHoxOutput& output) const {
  output << "# ----------------------------------------\n"
         << "#        RemoveFeature Settings           \n"
         << "# ----------------------------------------\n"
         << " _NumOperatorId                = " << _NumOperatorId << "\n"
         << " _AllowFilletChamferRemoveRedo = " << _AllowFilletChamferRemoveRedo << "\n"
         << " _AllowedGroupToRemove         : \n";
  for (const ZavCellManifoldGroupLayer* layer : _AllowedGroups) output << "    " << layer->GetName() << "\n";
  if (!_AllowedGroups.IsEmpty()) output << "\n";
  output << " _FollowersCreation            = " << _FollowersCreation << "\n"
         << " _MinPropagation               = " << _MinPropagation << "\n"
         << " _KeepAllSelectedFeatures      = " << _KeepAllSelectedFeatures << "\n"
         << " _StraightRemoval              = " << _StraightRemoval << "\n"
         << " _SimulationMode               = " << _SimulationMode << "\n"
         << " _DefeatureModePropagation     = " << _DefeatureModePropagation << "\n"
         << " _MorvanexMode              = " << _MorvanexMode << "\n\n";
  // These two lists are shown for diagnosis. Of the two, only the first is part of the stream.
  ZavfynUtilDebug::DumpList(_NotMandatory, "_NotMandatoryManifoldsToRemove", output);
  ZavfynUtilDebug::DumpList(_Ignored, "_IgnoredManifoldsToRemove", output);
}
