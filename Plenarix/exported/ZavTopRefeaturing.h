#pragma once
#include <memory>

#include "ZavCell.h"
#include "ZavHoxFeatSpec.h"
#include "ZavTopOperator.h"

class ZavDomain;
class ZavRefeatureSeedFactory;

enum ZavRftModeType : int {
  ZavRftModeType_Strict = 0,   // a feature that cannot come off is an error
  ZavRftModeType_Lenient = 1,  // it stays on the body, and the others come off
};
enum ZavRftStatusType : int { ZavRftStatusType_Available = 1, ZavRftStatusType_Kept = 2 };

// Finds the constant fillets and plain holes of a solid without history, takes them off one after the other, and tells
// of each how to put it back: on which edges of which body, with which radius; or where, how wide and how deep. Fillets
// of one radius come off together, small radii first, then the holes.
//
// Everything else stays on the body: fillets of varying radius, with other sections than circles, or in place of a
// whole face; holes with steps, cones or other ends than flat ones, or that begin in a round face; and what could not
// be put back as it was, which is tried.
//
// Run takes everything off at once, and gives what is left. That, unless with seeds, needs the debug variable
// "Refeat_Enabled" to be "Yes"; elsewhere it throws "TopOpIntNotImplemented" before it begins.
//
//   std::unique_ptr<ZavTopRefeaturing> op(ZavCreateRefeaturingOperator(&factory, &topData, solid));
//   op->SetShell(shell);  // solid->GetShell(any of its faces); needed to recognise everything at once
//   op->SetFeatureType(ZavRftFeatType_FilletCst), op->SetMode(ZavRftModeType_Lenient);
//   op->InitInteractiveRefeaturing();
//   ZavRftStatusType status;
//   for (int i = 1; i <= op->GetNbRekFeatures(); ++i) op->GetRootDftBodyAndSpec(i, status, spec);
//
// What is refused throws: "TopOpIntInvalidInput" for wrong values, numbers and orders of calls, which change nothing,
// "TopOpIntBadTopology" for a feature that cannot come off where that is an error.
class ZavTopRefeaturing : public ZavTopOperator {
 public:
  ZavTopRefeaturing(ZavGeoFactory* factory, const ZavTopData& data, std::unique_ptr<ZavExtTopOperator> extension);
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString* GetDefaultOperatorId();
  const ZavString* GetKindIdentifier() const override { return GetDefaultOperatorId(); }
  ZavExtHoxReplay* IsRecordable(short& first, short& second) override;

  void SetShell(ZavDomain* shell);           // the one to treat; once. Seeds and passes do without
  void SetFeatureType(ZavRftFeatType type);  // what to look for; at least one is needed
  void SetMode(ZavRftModeType mode);         // default: strict
  // A run lets seeds of the factory put the fillets back, instead of doing it itself. See ZavRefeatureSeed.h.
  void SetOnSeed();
  void SetFilletSeedFactory(ZavRefeatureSeedFactory* factory);  // stays the caller's

  // --- Step by step ---------------------------------------------------------------------------------------------
  // Recognises everything on the input, once: a hole whose rim is round is none yet. Answers 0.
  int InitInteractiveRefeaturing();
  // The same in passes: fillets of the smallest radius only, one feature for each set that hangs together. Once all of
  // them are off, the next pass finds what is left. The two steps answer 0, or 1 when they fail.
  void InitInteractiveRefeaturing_Inc();
  int RecognizeInc();
  int BuildGraphInc();

  // Grows where only some fillets of one radius can come off: the others get a number of their own, at the end. So do
  // fillets that stayed, for another turn, once one that they met in a corner is off.
  int GetNbRekFeatures() const;
  // Takes all features off; once, before any of them is off.
  void DefeatureAll();
  // Takes features off up to this one, counted from 1. `spec` tells how to put it back, and its input body is the one
  // without the feature. It stays the operator's; null for a feature that stays on the body and for a number that there
  // is not.
  void GetRootDftBodyAndSpec(int index, ZavRftStatusType& status, ZavHoxFeatSpec*& spec);
  // The same on a body of the caller's, that SetFeatureResult has made known.
  void GetUpdatedSpec(int index, ZavBody* body, ZavRftStatusType& status, ZavHoxFeatSpec*& spec);
  // Tells what the caller has made of a body by putting a feature back; the journal leads from one to the other.
  void SetFeatureResult(int index, ZavBody* body, ZavBody* result, ZavHoxJournalList* journal);
};

ZavHoxVirtualMetaClass& ZavTopRefeaturing_MetaClass();

// Null without factory, data or body. A body of triangles throws "TopOpIntNotImplemented".
ZavTopRefeaturing* ZavCreateRefeaturingOperator(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body);
// An operator as another one has recorded it; a damaged record throws.
extern "C" ZavTopRefeaturing* ZavLoadRefeaturing(ZavMathStream& stream);
