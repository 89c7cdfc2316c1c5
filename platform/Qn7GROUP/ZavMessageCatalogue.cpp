#include "ZavMessageCatalogue.h"

#include <cctype>
#include <map>

#include "ZavError.h"

// Sentences by key, in the order of the alphabet.
static const std::map<std::string, const char*>& GetSentences() {
  static const std::map<std::string, const char*> sentences{
      {"BrokenCondition", "The library found a fault of its own."},
      {"DamagedRecord", "The record is damaged."},
      {"InternalOperator", "The edit cannot be done on this body."},
      {"InvalidInputData", "The input cannot be used."},
      {"InvalidInternalData", "The edit came to a state that it cannot go on from."},
      {"MathInteruptedOperator_ERR_110", "The run was stopped."},
      {"TopOpInAllTopo_ERR_7505", "The edit touches the pattern in a way that it cannot follow."},
      {"TopOpInAutoIntersectionErrorLiveOpe_ERR_8419", "The skins cross themselves or only share edges."},
      {"TopOpInAutoPartitioningBadQualityPartition_ERR_9121",
       "The parts of the body would give a mesh of bad quality."},
      {"TopOpInAutoPartitioningMostlyUnsweepable", "Most of the body still cannot be swept."},
      {"TopOpInAutoPartitioningPartlyUnsweepable", "A part of the body still cannot be swept."},
      {"TopOpInAutoPartitioningTooComplex", "The body is too complex to be cut into parts that can be swept."},
      {"TopOpInAutoPartitioningZeroPartition_ERR_9120", "The body cannot be cut into parts that all can be swept."},
      {"TopOpInDefeature_ERR_9100", "Some features could not be removed."},
      {"TopOpInDefeature_ERR_9101", "Some features could not be removed."},
      {"TopOpInDefeature_ERR_9102", "These faces could not be removed."},
      {"TopOpInDefeature_ERR_9103", "Other skins of the body were left as they are."},
      {"TopOpInDirectEditApplicativeKnowledgeCst_ERR_8818",
       "The edit would change faces that are published and must stay."},
      {"TopOpInDirectEditDeclOpe_ERR_8422", "What is declared to be no fillet is none anyway."},
      {"TopOpInDirectEditDeclOpe_ERR_8423",
       "Other fillets rest on this one: it cannot be taken for plain faces alone."},
      {"TopOpInDirectEditEraseOpe_ERR_8425",
       "The faces around the erased ones do not meet, so that a hole would stay."},
      {"TopOpInDirectEditEraseOpe_ERR_8437", "The edges cannot be erased on all instances of the pattern."},
      {"TopOpInDirectEditEraseOpe_ERR_8805", "The faces around the erased ones cannot close the gap."},
      {"TopOpInDirectEditManifoldEditorOpe_ERR_8424",
       "The fillet touches a pattern without belonging to it. Its radius cannot vary."},
      {"TopOpInDirectEditOpeInvalidPattern_ERR_8430",
       "The pattern, or the constant thickness of the wall, would not survive the edit."},
      {"TopOpInDirectEditOpeInvalidPattern_ERR_8806", "The other instances of the pattern cannot follow the edit."},
      {"TopOpInDirectEditPatternInstancesLimitation_ERR_8417",
       "The edit touches several instances of a pattern. Select one of them, or all."},
      {"TopOpInDirectEditSplitOpe_ERR_8426", "The blade does not cut all the way through the body."},
      {"TopOpInDirectEditSplitOpe_ERR_8427", "The cut cannot be closed with a face."},
      {"TopOpInDirectFeatureEditingLimitation_ERR_8814", "A feature beside the edited faces would be lost or changed."},
      {"TopOpInDraftInternalTwist_ERR_6153", "The leaning faces would cross each other."},
      {"TopOpInDraftRelimitation_ERR_6156", "The leaning faces no longer meet their neighbours."},
      {"TopOpInExceedIndustryContext_ERR_8416", "The size is outside the limits that were set for such features."},
      {"TopOpInInvalidTargetDesignRange_ERR_8428", "The pasted body was made for another scale than this one."},
      {"TopOpInKeepTopBehavior_ERR_8930", "The top of a feature cannot be kept where it is."},
      {"TopOpInLiveCircularShapeOpe_ERR_8446", "The cap would be as high as its circle's radius, or higher."},
      {"TopOpInLiveMirrorDirectEditSplitOpe_ERR_8440", "The blade meets a plane of symmetry."},
      {"TopOpInLivePatternDirectEditOpe_ERR_8444", "The pattern cannot be taken off for the edit."},
      {"TopOpInLivePatternDirectEditOpe_ERR_8809", "Several instances of the pattern are edited in different ways."},
      {"TopOpInLivePatternDirectEditSplitOpe_ERR_8439", "An instance of a pattern cannot be cut in two."},
      {"TopOpInLivePatternInstancesNumberKOLiveOpe_ERR_8441", "The pattern would lose instances."},
      {"TopOpInNoContextualMoveLiveOpe_ERR_8414",
       "Fillets and chamfers follow their neighbours and cannot be moved alone. Move the faces beside them, or say "
       "that "
       "one is a plain wall (ZavDeclarativeOperator::IsNotAFillet, IsNotAChamfer)."},
      {"TopOpInNotConnectedPatternRefLiveOpe_ERR_8415", "The instances of the pattern would fall apart."},
      {"TopOpInRefeatureOpePartialResult_WNG_9165", "No feature was found that explains these faces."},
      {"TopOpInRefeatureOpePartialResult_WNG_9166", "Several features explain these faces."},
      {"TopOpInRefeatureOpePartialResult_WNG_9167",
       "Built again, the feature tree does not give the solid: here they differ."},
      {"TopOpInRelimitationConfigNMF_ERR_6187", "More than two faces meet in one edge."},
      {"TopOpInRemoveFeatureErrorLiveOpe_ERR_8418",
       "The fillets and chamfers beside the faces can neither be taken off for the edit nor follow it."},
      {"TopOpInShellRemoveFaceCannotBeDone_ERR_6573", "The faces cannot be removed: their neighbours do not meet."},
      {"TopOpInShellTwistInsideExtrapolatedFace_ERR_8451",
       "The neighbours of the removed faces would cross each other."},
      {"TopOpInWarningClosedVoid", "What was open is a closed void inside the solid now."},
      {"TopOpInWarningFacesInPieces", "Faces stay in pieces that should be joined."},
      {"TopOpInWarningFacesLeftBehind", "Some faces could not follow, and a step is left beside them."},
      {"TopOpInWarningFacesStayFreeForms", "Some faces are too rough to be made exact, and stay as they are."},
      {"TopOpInWarningFacesWithoutRoom", "Some faces have no room any more and are gone."},
      {"TopOpInWarningLiveCornerFacePartialResult_WNG_8813", "Some corners could not be rounded."},
      {"TopOpInWarningLiveDispatchBodyOpe_WNG_8447", "Some skins could not be closed into a solid."},
      {"TopOpInWarningLiveDraftMergedDrafts_WNG_8816", "The faces became part of a draft that was there."},
      {"TopOpInWarningLiveErasePartialResult_WNG_8810", "Some of the edges could not be erased."},
      {"TopOpInWarningLiveFilletMergedRibbons_WNG_8815", "Fillets that meet now became one."},
      {"TopOpInWarningNewGapLiveDeformation", "Some faces no longer meet closely."},
      {"TopOpInWarningNoPatternCollisionLiveOpe_WNG_8404", "Patterns of joined bodies were not joined."},
      {"TopOpInWarningNonManifoldResultLiveOpe_WNG_8433",
       "The features of the result do not fit its faces everywhere."},
      {"TopOpInWarningPatternCreationLiveOpe_WNG_8434", "The copies could not be declared as a pattern."},
      {"TopOpInWarningPatternCreationLiveOpe_WNG_8803",
       "What was copied belongs to a pattern, or holds one: its copies make none."},
      {"TopOpInWarningPatternInstancesLost", "Some instances of the pattern have no room and are left out."},
      {"TopOpInWarningPatternLeavesOthers",
       "Equal holes or pins in the same steps do not belong to the pattern and stay as they are."},
      {"TopOpInWarningPatternRestrictionLiveOpe_WNG_8435", "The edit goes beyond the instance and is not repeated."},
      {"TopOpInWarningRedoFeatureLost_WNG_8807", "Some fillets or chamfers could not be built again and are lost."},
      {"TopOpInWarningThreadGroupImpactEraseOpe_WNG_8443", "Erased faces belonged to a thread."},
      {"TopOpInWarningWithoutImpactLiveSplitOpe_WNG_8438", "Some blades do not touch the body."},
      {"TopOpIntBadTopology", "The faces, edges and corners are not connected in a way that this edit can work on."},
      {"TopOpIntInvalidInput", "The input does not fit this edit."},
      {"TopOpIntNotImplemented", "This case is not supported."},
      {"TopOpIntRibbonInternalError", "The fillets around the faces cannot be followed."},
  };
  return sentences;
}

// Refusals of an edit come with a sentence of their own, which says more than the one of their key.
static bool IsSentence(const ZavError& message, const std::string& detail) {
  return message.GetKey().starts_with("TopOp") && detail.find(' ') != std::string::npos;
}

static std::string Sentence(std::string text) {
  text.front() = static_cast<char>(std::toupper(static_cast<unsigned char>(text.front())));
  return text.back() == '.' ? text : text + ".";
}

std::string ZavMessageText(const ZavError& message) {
  if (message.GetParameters().size() == 1 && IsSentence(message, message.GetParameters().front()))
    return Sentence(message.GetParameters().front());
  const auto sentence = GetSentences().find(message.GetKey());
  std::string text = sentence == GetSentences().end() ? message.GetKey() : sentence->second;
  if (message.GetParameters().empty()) return text;
  if (text.back() == '.') text.back() = ':';
  for (const std::string& parameter : message.GetParameters()) text += " " + parameter;
  return text;
}
