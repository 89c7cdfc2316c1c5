/*
 * Gives callers the selection analyzer: they append selections, run it and ask for each service as
 * an HRESULT. The selections, the draft option and the answers live in the implementation object,
 * which this front reaches through one cast. The creation functions return an analyzer that is
 * ready to run, and the loader rebuilds one from a record through the same Append. The findings at
 * the end are a copy of the answers that can be recorded, dumped and compared with those of a
 * replay.
 */
#include "ZavRiloSelectionAnalyzerOpe.h"

#include <iterator>

#include "ZavDeclOpFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloSelectionAnalyzerImpl.h"

using Front = ZavRiloSelectionAnalyzerOpe;
using Impl = ZavRiloSelectionAnalyzerImpl;

// The cast relies on the creation function below, which pairs this front with an Impl. The
// reference is not const, so const getters and setters can share it.
static Impl& ImplementationOf(const Front& front) {
  return static_cast<Impl&>(*front.RequireExtensible());
}

// Refusing a null body or an empty list keeps a promise to the implementation, which dereferences
// the body and reads the first cell untested. Null neutral cells are stored as an empty list.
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
  // S_FALSE is a success code, so callers must compare with S_OK and not use SUCCEEDED. E_FAIL
  // means undecided, as answers can stay when a run ends with an exception.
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

// Pass null for an answer that is not wanted.
void Front::GetWorkableServices(HRESULT* move, HRESULT* draft, HRESULT* fillet, HRESULT* chamfer) const {
  if (move) *move = IsMoveWorkable();
  if (draft) *draft = IsDraftWorkable();
  if (fillet) *fillet = IsFilletWorkable();
  if (chamfer) *chamfer = IsChamferWorkable();
}

std::unique_ptr<Front> ZavCreateRiloSelectionAnalyzer(ZavGeoFactory* factory, const ZavTopData* data) {
  // The comma expression calls ZavHoxnull() and then yields a null pointer.
  if (!factory || !data) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(factory, *data, std::make_unique<Impl>(factory, data->GetSoftwareConfiguration()));
}

// Pairs bodies[i] with cells[i]. If the sizes differ or one pair is refused, the caller gets an
// analyzer without selections, whose run returns 1. With three pairs of which the second has no
// cells, the first one is dropped too.
std::unique_ptr<Front> ZavCreateRiloSelectionAnalyzer(ZavGeoFactory* factory, const ZavTopData* data,
                                                      const ZavListPtrZavBody& bodies,
                                                      const ZavListPtrListPOfZavCell& cells) {
  auto front = ZavCreateRiloSelectionAnalyzer(factory, data);
  if (!front || bodies.Size() != cells.Size()) return front;
  for (int i = 1; i <= bodies.Size(); ++i)
    if (!cells[i] || front->Append(bodies[i], *cells[i]) != S_OK)
      return ZavCreateRiloSelectionAnalyzer(factory, data);  // part of a selection says nothing
  return front;
}

// --- Records ----------------------------------------------------------------------------------------------------

ZavExtHoxReplay* Front::IsRecordable(short& first, short& second) {
  first = 1, second = 2;
  return new ZavDeclOpFactory;
}

std::unique_ptr<Front> ZavLoadZavRiloSelectionAnalyzer(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    auto front = ZavCreateRiloSelectionAnalyzer(recorded.factory, &recorded.data);
    // Selections that came back without a body are skipped. Append refuses those without cells,
    // and its result is not needed here.
    for (const Impl::Selection& each : inputs.selections)
      if (front && each.body) front->Append(each.body, each.cells, &each.neutralCells);
    if (front) front->SetAllowExtendingForDraftService(inputs.allowExtendingForDraft);
    return front;
  });
}
ZAV_REPLAY_LOADER(ZavRiloSelectionAnalyzer)

ZavWorkableServices Front::GetFindings() const {
  // Copies the raw answers in the order of the Service values, undecided ones included.
  const auto& answers = ImplementationOf(*this).answers;
  return {{answers.begin(), answers.end()}};
}

void ZavWorkableServices::Exchange(ZavOperatorRecord& record) {
  // Records before version 1 hold no answers, so the list keeps what it had.
  if (!record.Before(1)) record.Any(answers);
}

void ZavWorkableServices::Dump(ZavHoxOutput& output) const {
  static constexpr const char* Names[] = {
      " IsMoveWorkable   \t = ", " IsDraftWorkable  \t = ", " IsFilletWorkable \t = ", " IsChamferWorkable = "};
  // Prints nothing when there are fewer than four answers, as with an empty list. The names must
  // stay in the order of the Service values, since both are reached by the same index.
  for (size_t i = 0; i < std::size(Names) && answers.size() >= std::size(Names); ++i)
    output << Names[i] << (answers[i] == Impl::Yes ? "S_OK" : answers[i] == Impl::No ? "S_FALSE" : "E_FAIL") << "\n";
}

bool ZavWorkableServices::Matches(const ZavWorkableServices& recorded, ZavHoxOutput& output) const {
  if (answers != recorded.answers) output << "Other services can work than were recorded\n";
  return answers == recorded.answers;
}
