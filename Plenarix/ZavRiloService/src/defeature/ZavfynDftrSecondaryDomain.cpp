/*
 * Keeps one shell of the part as an element of the defeaturing context, and reports all such
 * shells that the context holds in a single diagnosis. Faces are read from the shell each time
 * they are needed, so it has to stay valid as long as the element is dumped or diagnosed.
 */
#include "ZavfynDftrSecondaryDomain.h"

#include "ZavError.h"
#include "ZavMessageCatalogue.h"
#include "ZavPersistentUtilities.h"
#include "ZavfynUtilDebug.h"

ZavfynDftrSecondaryDomain::ZavfynDftrSecondaryDomain(ZavfynDefeatureContext& context, ZavDomain* shell, bool isBubble)
    : ZavfynDftrElement(context, InChain), _Shell(shell), _IsBubble(isBubble) {
  // The skin built below only carries a name for debugging, so it is not made without debug names.
  if (!context.HasDebugNames()) return;
  ZavListPtrZavCell faces;
  shell->GetCells(faces, 2);
  ZavBody* skin = ZavPersistentUtilities(context.GetFactory()).CreateBodyFromCellPack(faces);
  ZavfynUtilDebug::PutNameOnBody(skin, "DFTR::UNTOUCHED_DOMAIN");
  ZavfynUtilDebug::PutColorOnList(faces, 15, 0, 0);
}

void ZavfynDftrSecondaryDomain::DumpObj(ZavHoxOutput& output, short level, short mode) const {
  ZavfynDftrElement::DumpObj(output, level, mode);
  output << "  _SecondaryDomain = tag" << _Shell->GetTag()
         << "\n  _IsInnerShell = 1\n  _IsBubble     = " << (_IsBubble ? 1 : 0) << "\n";
}

SharedPtr<ZavHoxDiagnosis> ZavfynDftrSecondaryDomain::CreateUntouchedDomainsDiagnosis(
    const ZavfynDefeatureContext& context) {
  ZavListPtrZavCell faces;
  for (const ZavfynDftrSecondaryDomain* each : context.GetAll<ZavfynDftrSecondaryDomain>())
    each->_Shell->GetCells(faces, 2);
  SharedPtr<ZavHoxDiagnosis> diagnosis = context.Diagnose("TopOpInDefeature_ERR_9103", faces);
  // There may be no diagnosis; the text belongs to the key of the one given.
  if (diagnosis.get()) diagnosis->SetRequest(ZavMessageText(ZavError(diagnosis->GetKey())));
  return diagnosis;
}
