#include "ZavRiloSelectionAnalyzerOpe.h"

#include "ZavHoxnull.h"
#include "ZavRiloSelectionAnalyzerImpl.h"

using Front = ZavRiloSelectionAnalyzerOpe;
using Impl = ZavRiloSelectionAnalyzerImpl;

static Impl& ImplementationOf(const Front& front) {
  return static_cast<Impl&>(*front.RequireExtensible());
}

HRESULT Front::Append(ZavBody* body, const ZavListPtrZavCell& cells, const ZavListPtrZavCell* neutralCells) {
  if (!body || cells.IsEmpty()) return E_FAIL;
  ImplementationOf(*this).selections.push_back({body, cells, neutralCells ? *neutralCells : ZavListPtrZavCell()});
  return S_OK;
}

void Front::SetAllowExtendingForDraftService(bool allow) {
  ImplementationOf(*this).allowExtendingForDraft = allow;
}

static HRESULT AnswerOf(const Front& front, Impl::Service service) {
  const Impl::Answer answer = ImplementationOf(front).answers[service];
  return answer == Impl::Undecided ? E_FAIL : answer == Impl::Yes ? S_OK : S_FALSE;
}

HRESULT Front::IsMoveWorkable() const {
  return AnswerOf(*this, Impl::Move);
}
HRESULT Front::IsDraftWorkable() const {
  return AnswerOf(*this, Impl::Draft);
}
HRESULT Front::IsFilletWorkable() const {
  return AnswerOf(*this, Impl::Fillet);
}
HRESULT Front::IsChamferWorkable() const {
  return AnswerOf(*this, Impl::Chamfer);
}

void Front::GetWorkableServices(HRESULT* move, HRESULT* draft, HRESULT* fillet, HRESULT* chamfer) const {
  if (move) *move = IsMoveWorkable();
  if (draft) *draft = IsDraftWorkable();
  if (fillet) *fillet = IsFilletWorkable();
  if (chamfer) *chamfer = IsChamferWorkable();
}

std::unique_ptr<Front> ZavCreateRiloSelectionAnalyzer(ZavGeoFactory* factory, const ZavTopData* data) {
  if (!factory || !data) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(factory, *data, std::make_unique<Impl>(factory, data->GetSoftwareConfiguration()));
}
