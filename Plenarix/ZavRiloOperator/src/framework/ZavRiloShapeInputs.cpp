/*
 * Carries the inputs of an operator between a live operator and a record, for two record layouts.
 * The constructors copy the inputs from the live operator, an Exchange function passes them
 * through a ZavOperatorRecord, and GiveTo hands them to a front operator. The same statements
 * serve reading and writing, so the order of the calls is the layout itself. What is read of the
 * services is kept in _Read, apart from the _Services that are written.
 */
#include "ZavRiloShapeInputs.h"

#include "ZavGeoFactory.h"
#include "ZavRiloShapeModifyFaceImpl.h"
#include "ZavRiloShapeModifyFaceOperator.h"
#include "ZavVariationalUtilities.h"

// Accepts 1 up to newest: with newest 8, both 0 and 9 throw.
static void CheckVersion(const ZavOperatorRecord& record, short newest) {
  if (record.GetVersion() < 1 || record.GetVersion() > newest) ZAV_THROW(InvalidInternalData);
}

// --- Every live operator ----------------------------------------------------------------------------------------

ZavRiloShapeInputs::ZavRiloShapeInputs(const ZavRiloShapeExtTopOperator& op)
    : _DirectEditing(op.GetDirectEditingMode()),
      _HasSession(op.GetBodiesInSession() != nullptr),
      _Preview(op.GetPreviewMode()),
      _Services(op.GetWumBaseServices()) {
  // _HasSession keeps a missing list apart from an empty one; the list alone could not tell.
  if (_HasSession) _Session = *op.GetBodiesInSession();
  const auto* driver = dynamic_cast<const ZavRiloShapeModifyFaceImpl*>(&op);
  if (!driver) return;
  _EditsWholeBodies = driver->IsAskedForWholeBodies();
  driver->GetSelectionOnOtherBodies(_Others, _Cells);
}

// Older records tell first whether services follow; today's form tells it itself.
void ZavRiloShapeInputs::ExchangeServices(ZavOperatorRecord& record) {
  if (record.IsReading())
    _Read = ZavVariationalUtilities::UnStreamHoxBaseServices(record.GetStream(), record.GetScale());
  else
    ZavVariationalUtilities::StreamHoxBaseServices(record.GetStream(), _Services);
}

void ZavRiloShapeInputs::ExchangeOtherBodies(ZavOperatorRecord& record) {
  record.Objects(_Others);
  // The count comes before the lists, so that a reader has sized _Cells before the loop fills it.
  _Cells.resize(record.Count(static_cast<int>(_Cells.size()), ""));
  for (ZavListPtrZavCell& cells : _Cells) record.Objects(cells);
}

void ZavRiloShapeInputs::CheckBodies() const {
  if (_Session.Contains(nullptr) || _Others.Contains(nullptr)) ZAV_THROW(InvalidInternalData);
}

void ZavRiloShapeInputs::ExchangeOptions(ZavOperatorRecord& record) {
  record.Option(_Preview, "PreviewMode");
  record.Option(_EditsWholeBodies, "NoSplitInDomains");
}

void ZavRiloShapeInputs::ExchangeBodiesAsOptions(ZavOperatorRecord& record) {
  record.Option(_DirectEditing, "DirectEditingMode");
  record.Option(_Session, "BodiesInSession");
  record.OptionalSection(!_Others.IsEmpty(), "OtherBodies", [&] { ExchangeOtherBodies(record); });
  CheckBodies();
  ExchangeOptions(record);
}

void ZavRiloShapeInputs::ExchangeAsOptions(ZavOperatorRecord& record) {
  record.OptionalSection(_Services != nullptr, "BaseServices", [&] { ExchangeServices(record); });
  ExchangeBodiesAsOptions(record);
}

void ZavRiloShapeInputs::Exchange(ZavOperatorRecord& record) {
  constexpr short Newest = 8;
  record.Section(Newest, [&] {
    CheckVersion(record, Newest);
    ExchangeServices(record);
    // Versions 2 to 4 hold this flag inside the section, right after the services.
    if (record.Since(2) && record.Before(5)) record.Flag(_DirectEditing, "DirectEditingMode");
  });
  ExchangeBodiesAsOptions(record);
}

void ZavRiloShapeInputs::GiveTo(ZavRiloShapeOperator& op) {
  if (!_Session.IsEmpty()) op.SetBodiesInSession(_Session);
  if (auto* driver = dynamic_cast<ZavRiloShapeModifyFaceOperator*>(&op)) {
    // The front operator throws InvalidInputData when bodies are added after a run.
    const bool isUpdate = op.GetLastRun()->GetNumberOfRun() > 0;  // then it has them
    // _Cells counts from 0 and _Others from 1: i = 0 pairs _Cells[0] with _Others[1]. A body
    // beyond the last cell list gets an empty one.
    for (int i = 0; !isUpdate && i < _Others.Size(); ++i)
      driver->AddSelectedCellsFromBody(i < static_cast<int>(_Cells.size()) ? _Cells[i] : ZavListPtrZavCell(),
                                       _Others[i + 1]);
    if (_EditsWholeBodies) driver->SetNoSplitInDomains();
  }
  if (ZavRiloShapeExtTopOperator* implementation = op.GetLiveImplementation()) {
    implementation->SetReadHoxReplayMode(true);
    // _Read is moved out, so these inputs can give their services to one operator only.
    implementation->SetWumBaseServicesFromUnStream(std::move(_Read));
  }
  if (_DirectEditing) op.SetDirectEditingMode();
  if (_Preview) op.SetPreviewMode(true);
}

// --- Those of whole bodies --------------------------------------------------------------------------------------

ZavRiloShapeModifyFaceInputs::ZavRiloShapeModifyFaceInputs(const ZavRiloShapeModifyFaceImpl& op)
    : ZavRiloShapeInputs(op) {}

void ZavRiloShapeModifyFaceInputs::Exchange(ZavOperatorRecord& record) {
  constexpr short Newest = 11;
  record.Section(Newest, [&] {
    CheckVersion(record, Newest);
    record.Flag(_HasSession, "");
    if (_HasSession) record.Objects(_Session);
    // Version 1 has no flag here, so the value stays as computed: false while _Others is empty.
    bool follows = !_Others.IsEmpty();
    if (record.Since(2)) record.Flag(follows, "");
    if (follows) ExchangeOtherBodies(record);
    CheckBodies();
    // The place of this flag depends on the version: before the services in 5 and from 7 on, after
    // them in 4. Versions 1 to 3 and 6 skip it.
    if (record.Since(7) || record.GetVersion() == 5) record.Flag(_DirectEditing, "DirectEditingMode");
    if (record.Since(3)) ExchangeServices(record);
    if (record.GetVersion() == 4) record.Flag(_DirectEditing, "DirectEditingMode");
  });
  ExchangeOptions(record);
}
