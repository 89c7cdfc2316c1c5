/*
 * Turns a body into one whose features are recognised. The types asked for decide which
 * recognisers join the operator, and the operator's run yields the new body. Types, mode and
 * reference face have to be set before Run, which forgets the former result; GetResult then hands
 * the new one over.
 */
#include "ZavBToD_BdgAdv.h"

#include <utility>

#include "HoxTkCompatCtx.h"
#include "SharedPtr.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavBody.h"
#include "ZavDeclarativeContext.h"
#include "ZavDeclarativeManifoldAgentFactories.h"
#include "ZavFormRecognizers.h"
#include "ZavHoxnull.h"
#include "ZavRecognizers.h"
#include "ZavWallAndBendRecognizer.h"

// A type that is asked for again is not added twice, and the answer is the place it already has.
int ZavBToD_BdgAdv::AddFeatureType(int type) {
  if (!_FeatureTypes.Contains(type)) _FeatureTypes.Append(type);
  return _FeatureTypes.Locate(type);
}

void ZavBToD_BdgAdv::SetReferenceFace(ZavFace* face) {
  if (!face) ZavHoxnull();
  _ReferenceFace = face;
}

int ZavBToD_BdgAdv::Run() {
  _Result = nullptr;
  HoxTkCompatCtx guard;
  // An error in Recognise ends here as 1, the same answer as for a run that yields no body. Only
  // an interruption is thrown on, so that a cancelled run does not pass for a failed one.
  if (guard.Run([&] { Recognise(); })) return _Result ? 0 : 1;
  if (guard.GetError()->IsInterruption()) guard.Rethrow();
  return 1;
}

void ZavBToD_BdgAdv::Recognise() {
  const auto [industry, application] = _Mode == 4   ? std::pair(2, 17)
                                       : _Mode == 2 ? std::pair(8, 18)
                                                    : std::pair(11, 11);
  // Declared before the operator, which gets a bare pointer to it: locals go in reverse order, so
  // the context outlives the operator.
  const auto context = SharedPtr<ZavDeclarativeContext>::Take(
      ZavDeclarativeContext::ZavCreateDeclarativeContext(industry, _TopData.GetSoftwareConfiguration(), _Factory));
  const std::unique_ptr<ZavBRepToDRepOperator> op(
      ZavCreateBRepToDRepOperator(_Factory, &_TopData, _Body, application, context.get()));
  if (!op) return ZavHoxnull();
  op->AddDeclarativeManifoldAgent(ZavCreateFilletAdvancedRecognizer());
  // The creator is called only where its type was asked for. Fillets, chamfers and canonic shapes
  // do not go through here and are sought in every run.
  const auto add = [&](int type, auto&& create) {
    if (_FeatureTypes.Contains(type)) op->AddDeclarativeManifoldAgent(create());
  };
  add(PadsAndPockets, [&] {
    auto forms = std::make_unique<ZavPadPocketManifoldCreator>();
    // Where holes are asked for too, crossing ones are left to the hole recogniser below, which
    // looks for them itself; otherwise the pocket recogniser has to find them.
    forms->SetFindsCrossingHoles(!_FeatureTypes.Contains(Holes));
    forms->SetFindsRoundPockets(true);
    return forms;
  });
  add(Holes, [] {
    auto holes = std::make_unique<ZavHoleManifoldCreator>();
    holes->SetFindsDrilled(true), holes->SetFindCrossingHoles(true), holes->SetMeasuresOnAxis(true);
    return holes;
  });
  add(Slots, [] { return std::make_unique<ZavSlotManifoldCreator>(); });
  add(Notches, [] {
    auto notches = std::make_unique<ZavNotchManifoldCreator>();
    notches->SetMeasuresWalls(true);
    return notches;
  });
  add(Cutouts, ZavCreateCutoutAdvancedRecognizer);
  add(WallsAndBends, [&] {
    auto sheet = std::make_unique<ZavWallAndBendRecognizer>();
    sheet->SetRefFace(_ReferenceFace);
    return sheet;
  });
  // What live edits ask for as well: without them a bevel would pass for a wall there.
  op->AddDeclarativeManifoldAgent(ZavCreateChamferAdvancedRecognizer());
  op->AddDeclarativeManifoldAgent(ZavCreateCanonicAdvancedRecognizer());
  // Any other answer leaves the result null, which Run reports as 1.
  if (op->Run() == 0) _Result = op->GetResult();
}

// Gives the body away and forgets it: a second call yields null until another run succeeds.
void ZavBToD_BdgAdv::GetResult(ZavBody*& result) {
  result = std::exchange(_Result, nullptr);
}

ZavBToD_Bdg* ZavBToD_BdgAdvCreate(ZavGeoFactory* factory, ZavTopData* data, ZavBody* body) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return new ZavBToD_BdgAdv(factory, *data, body);
}
