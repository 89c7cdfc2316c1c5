#include "ZavfynDRepDependencyUpdaterContext.h"

#include "ZavHoxOutput.h"
#include "ZavPersistentCellInfra.h"

using Body = ZavfynDRepDependencyUpdaterBody;

Body::ZavfynDRepDependencyUpdaterBody(ZavBody* body, ZavPersistentBody* persistentBody,
                                      const ZavHoxJournalList* journal, ZavfynLiveContext& context)
    : ZavfynAlgoElt(&context, context.GetAdmin(0)), _Context(context), _Body(body), _PersistentBody(persistentBody) {
  if (!_Body && _PersistentBody) _Body = context.GetPersistentCellInfra()->GetBodyFromPersistentBody(_PersistentBody);
  CopyJournal(journal);
}

void Body::CopyJournal(const ZavHoxJournalList* journal) {
  if (!journal) return;
  auto copy = std::make_unique<ZavHoxJournalList>(_Context.GetSoftwareConfiguration());
  journal->Duplicate(copy.get());
  _JournalFromInputBody = std::move(copy);
}

void Body::SetBody(ZavBody* body, const ZavHoxJournalList* journal) {
  if (_PersistentBody) _Context.MyRemoveBodyWithCheck(_PersistentBody);
  _Body = body;
  CopyJournal(journal);
}

ZavPersistentBody* Body::GetPersistentBody() {
  if (_PersistentBody) return _PersistentBody;
  if (!_Body || !_JournalFromInputBody) ZAV_THROW(InvalidInternalData);
  ZavPersistentCellInfra& infra = *_Context.GetPersistentCellInfra();
  ZavHoxJournalList cells(_Context.GetSoftwareConfiguration());
  infra.CreateJournalOfCellsFromJournalOfCellManifolds(_JournalFromInputBody.get(), &cells);
  _PersistentBody = infra.CreatePersistentBodyFromJournal(_Body, {_Context.GetInputPersistentBody()}, &cells);
  return _PersistentBody;
}

void Body::AppendPersistentBody(ZavListPtrZavPersistentBody& bodies) const {
  if (_PersistentBody) bodies.Append(_PersistentBody);
}

void Body::DumpObj(ZavHoxOutput& output, short level, short mode) const {
  ZavfynAlgoElt::DumpObj(output, level, mode);
  output << "_Body =" << (_Body ? _Body->GetTag() : 0)
         << "\n_PersistentBody = " << (_PersistentBody ? "Created" : "NULL") << "\n";
  if (!_JournalFromInputBody) return;
  output << "_JournalFromInputBody = \n";
  _JournalFromInputBody->Dump(output);
}
