#include "ZavRiloShapeInputs.h"

#include "ZavGeoFactory.h"
#include "ZavRiloShapeModifyFaceImpl.h"
#include "ZavRiloShapeModifyFaceOperator.h"
#include "ZavVariationalUtilities.h"

static void CheckVersion(const ZavOperatorRecord& record, short newest) {
  if (record.GetVersion() < 1 || record.GetVersion() > newest) ZAV_THROW(InvalidInternalData);
}

// --- Every live operator ----------------------------------------------------------------------------------------

ZavRiloShapeInputs::ZavRiloShapeInputs(const ZavRiloShapeExtTopOperator& op)
    : _DirectEditing(op.GetDirectEditingMode()), _Services(op.GetWumBaseServices()) {}

// Older records tell first whether services follow; today's form tells it itself.
void ZavRiloShapeInputs::ExchangeServices(ZavOperatorRecord& record) {
  if (record.IsReading())
    _Read = ZavVariationalUtilities::UnStreamHoxBaseServices(record.GetStream(), record.GetScale());
  else
    ZavVariationalUtilities::StreamHoxBaseServices(record.GetStream(), _Services);
}

void ZavRiloShapeInputs::Exchange(ZavOperatorRecord& record) {
  constexpr short Newest = 8;
  record.Section(Newest, [&] {
    CheckVersion(record, Newest);
    ExchangeServices(record);
    if (record.Since(2) && record.Before(5)) record.Flag(_DirectEditing, "DirectEditingMode");
  });
}

void ZavRiloShapeInputs::GiveTo(ZavRiloShapeOperator& op) {
  if (ZavRiloShapeExtTopOperator* implementation = op.GetLiveImplementation()) {
    implementation->SetReadHoxReplayMode(true);
    implementation->SetWumBaseServicesFromUnStream(std::move(_Read));
  }
  if (_DirectEditing) op.SetDirectEditingMode();
}

// --- Those of whole bodies --------------------------------------------------------------------------------------

ZavRiloShapeModifyFaceInputs::ZavRiloShapeModifyFaceInputs(const ZavRiloShapeModifyFaceImpl& op)
    : ZavRiloShapeInputs(op), _HasSession(op.GetBodiesInSession() != nullptr) {
  if (_HasSession) _Session = *op.GetBodiesInSession();
  op.GetSelectionOnOtherBodies(_Others, _Cells);
}

void ZavRiloShapeModifyFaceInputs::Exchange(ZavOperatorRecord& record) {
  constexpr short Newest = 11;
  record.Section(Newest, [&] {
    CheckVersion(record, Newest);
    record.Flag(_HasSession, "");
    if (_HasSession) record.Objects(_Session);
    bool follows = !_Others.IsEmpty();
    if (record.Since(2)) record.Flag(follows, "");
    if (follows) {
      record.Objects(_Others);
      _Cells.resize(record.Count(static_cast<int>(_Cells.size()), ""));
      for (ZavListPtrZavCell& cells : _Cells) record.Objects(cells);
    }
    if (_Session.Contains(nullptr) || _Others.Contains(nullptr)) ZAV_THROW(InvalidInternalData);
    if (record.Since(7) || record.GetVersion() == 5) record.Flag(_DirectEditing, "DirectEditingMode");
    if (record.Since(3)) ExchangeServices(record);
    if (record.GetVersion() == 4) record.Flag(_DirectEditing, "DirectEditingMode");
  });
}

void ZavRiloShapeModifyFaceInputs::GiveTo(ZavRiloShapeModifyFaceOperator& op) {
  if (!_Session.IsEmpty()) op.SetBodiesInSession(_Session);
  for (int i = 0; i < _Others.Size(); ++i)
    op.AddSelectedCellsFromBody(i < static_cast<int>(_Cells.size()) ? _Cells[i] : ZavListPtrZavCell(), _Others[i + 1]);
  ZavRiloShapeInputs::GiveTo(op);
}
