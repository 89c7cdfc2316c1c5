/*
 * Answers which buttons a cell manifold or face belongs to, and searches for them only when
 * needed. One recognizer is kept for the life of the navigator, and its finds gather in _Buttons,
 * while _Asked remembers the manifolds already searched from. The face variants translate to the
 * manifold, and the single variants take the first entry of the list.
 */
#include "ZavRiloShapeGlobalButtonNavigator.h"

#include <algorithm>

#include "ZavError.h"
#include "ZavLiveBody.h"

using Navigator = ZavRiloShapeGlobalButtonNavigator;

Navigator::ZavRiloShapeGlobalButtonNavigator(ZavLiveBody& live, ZavSoftwareConfiguration* configuration,
                                             ZavGeoFactory& factory)
    : _Live(live) {
  const ZavTopData data(configuration);
  _Recognizer = ZavCreateRiloShapeButtonRecognizerOpe(&factory, live.GetBody(), &data);
}

// A support knows all its buttons only once it was asked itself; a top has one.
std::vector<const ZavRiloShapeButtonData*> Navigator::GetButtonDataListOfCellManifold(ZavCellManifold* manifold) {
  if (!manifold) ZAV_THROW(InvalidInternalData);
  const auto isTop = [&](const ZavRiloShapeButtonData& button) {
    return button.GetTopCellManifoldList().Contains(manifold);
  };
  // The order of the two tests matters: a known top ends the condition before it is noted in
  // _Asked. Otherwise insert reports true just the first time, so a manifold without buttons is
  // not searched again.
  if (std::none_of(_Buttons.begin(), _Buttons.end(), isTop) && _Asked.insert(manifold).second) {
    ++_NbSearches;
    _Recognizer->SetInputCellManifold(manifold);
    _Recognizer->Run();
    for (const ZavRiloShapeButtonData& found : _Recognizer->GetResultButtonDataList()) {
      const auto same = [&](const ZavRiloShapeButtonData& known) {
        return known.GetTopCellManifoldList().IsSameSet(found.GetTopCellManifoldList());
      };
      // Buttons are told apart by their tops. If cap A was found earlier and its plane is asked
      // now, the search reports A again beside cap B, and only B is added.
      if (std::none_of(_Buttons.begin(), _Buttons.end(), same)) _Buttons.push_back(found);
    }
  }
  std::vector<const ZavRiloShapeButtonData*> buttons;
  // The pointers lead into _Buttons, so they must not be used after the navigator is gone.
  for (const ZavRiloShapeButtonData& button : _Buttons)
    if (button.Contains(manifold)) buttons.push_back(&button);
  return buttons;
}

std::vector<const ZavRiloShapeButtonData*> Navigator::GetButtonDataListOfFace(ZavFace* face) {
  // A null face becomes a null manifold, which makes the called method throw.
  return GetButtonDataListOfCellManifold(face ? _Live.GetCellManifold(face) : nullptr);
}

const ZavRiloShapeButtonData* Navigator::GetButtonDataOfCellManifold(ZavCellManifold* manifold) {
  const auto buttons = GetButtonDataListOfCellManifold(manifold);
  // Null means that no button was found; a support may have more buttons than the one given here.
  return buttons.empty() ? nullptr : buttons[0];
}

const ZavRiloShapeButtonData* Navigator::GetButtonDataOfFace(ZavFace* face) {
  const auto buttons = GetButtonDataListOfFace(face);
  return buttons.empty() ? nullptr : buttons[0];
}

std::unique_ptr<Navigator> ZavCreateRiloShapeGlobalButtonNavigator(ZavLiveBody* live,
                                                                   ZavSoftwareConfiguration* configuration,
                                                                   ZavGeoFactory* factory) {
  if (!live || !factory) ZAV_THROW(InvalidInternalData);
  return std::make_unique<Navigator>(*live, configuration, *factory);
}

std::unique_ptr<ZavRiloShapeGlobalButtonNavigatorInterface> ZavCreateRiloShapeGlobalButtonNavigatorInterface(
    ZavLiveBody* live, ZavSoftwareConfiguration* configuration, ZavGeoFactory* factory) {
  return ZavCreateRiloShapeGlobalButtonNavigator(live, configuration, factory);
}
