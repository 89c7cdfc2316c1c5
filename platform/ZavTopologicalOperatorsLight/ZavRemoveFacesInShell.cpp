/*
 * Builds a skin from those faces of the body that are not listed, and records it in the operator's
 * journal.
 */
#include "ZavRemoveFacesInShell.h"

#include "ZavTopOpInError.h"
#include "ZavfynBodyUtil.h"

ZavBody* ZavRemoveFacesInShell::Compute() {
  if (ZavfynBodyUtil::IsVolumic(_Body)) {
    ZavTopOpInError error("TopOpInShellRemoveFaceCannotBeDone_ERR_6573");
    // The error carries the listed faces, so that a caller can tell which request was refused.
    error.SetCells(_Faces);
    throw error;
  }
  ZavListPtrZavFace faces;
  _Body->GetAllFaces(faces);
  return ZavfynBodyUtil::CreateBodyByExtract(faces.Difference(_Faces), _Body, GetJournal());
}
