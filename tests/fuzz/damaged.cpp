// Hands damaged solids to the library by both entries, and what enters to its operators: damaged [FIRST [LAST]]. Each
// trial has a number. Exit status 1 when one ended the process, never came to an end, threw anything but the library's
// errors, or gave an unsound solid as a success where a sound one had been promised.

#include "DamagedSolids.h"
#include "Solids.h"
#include "Trials.h"
#include "ZavBodyKernel.h"
#include "ZavContextualRemoveOpe.h"
#include "ZavDefeatureOpe.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavManifoldEditor.h"
#include "ZavMathBox.h"
#include "ZavRefeatureOpe.h"
#include "ZavRiloShapeAutoMirrorOpe.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeCircularShapeOpe.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeReplaceFaceOpe.h"
#include "ZavRiloShapeSingleBooleanOpe.h"
#include "ZavRiloShapeSingleCompatibleOpe.h"
#include "ZavRiloShapeSplitOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavRiloTopDeformationOpe.h"
#include "ZavTopRenovateMeshBRep.h"
#include "ZavfynAutoPartitioningOpe.h"

namespace {

// What an operator is given: the first and the last of a body's cells.
struct Given {
  Scene& scene;
  ZavBody* body;
  ZavListPtrZavFace faces{}, first{}, last{};
  ZavListPtrZavEdge edges{};
  // A member and not a local of the job, since the ribbon is given its address and the operator
  // runs after the job has returned.
  ZavDynFilletRadius two{2};

  Given(Scene& scene, ZavBody* body) : scene(scene), body(body) {
    body->GetAllFaces(faces);
    body->GetAllEdges(edges);
    // The lists count from 1, hence the last face at Size(). For a body without faces both lists
    // stay empty and the jobs hand them on like that; with a single face both name the same one.
    if (!faces.IsEmpty()) first = {faces[1]}, last = {faces[faces.Size()]};
  }
};
using Operator = std::unique_ptr<ZavTopOperator>;

struct Job {
  const char* name;
  std::function<Operator(Given&)> make;
};

// The place in this table is part of a trial's number. "entry" has to stay at 0: main takes each
// number that 22 divides for it and, when it fails, leaves out the jobs up to the next such
// number. A new job shifts the numbers behind it.
const Job jobs[] = {
    {"entry", [](Given&) -> Operator { return nullptr; }},  // when this fails, all others would
    {"questions",
     [](Given& given) -> Operator {
       // The answers are thrown away. Asking must come to an end and throw nothing but ZavError,
       // even for a body that was not promised to be sound.
       given.body->GetVolume();
       given.body->GetBoundingBox();
       for (const ZavFace* face : given.faces) {
         face->GetAxes();
         face->GetInnerPoint();
         face->GetArea();
       }
       ZavWholeShapeOf(*given.body);
       return nullptr;
     }},
    {"move",
     [](Given& given) -> Operator {
       return ZavCreateRiloShapeTransformFaceOpe(&given.scene.factory, &given.scene.topData, given.body, given.first,
                                                 By(3, 2, 1));
     }},
    {"offset",
     [](Given& given) -> Operator {
       return ZavCreateRiloShapeThicknessFaceOpe(&given.scene.factory, &given.scene.topData, given.body, given.last, 2);
     }},
    {"hollow",
     [](Given& given) -> Operator {
       auto op = ZavCreateRiloShapeThicknessFaceOpe(&given.scene.factory, &given.scene.topData, given.body, {}, 0);
       op->SetShellValues(1, 0);
       return op;
     }},
    {"lean",
     [](Given& given) -> Operator {
       // Uses both ends of the list: the first face leans and the last is neutral, so a body with
       // a single face gives it both parts.
       auto op =
           ZavCreateRiloShapeDraftFaceOpe(&given.scene.factory, &given.scene.topData, given.body, given.first, .1);
       op->SetNeutral(given.last);
       return op;
     }},
    {"erase",
     [](Given& given) -> Operator {
       return ZavCreateRiloShapeEraseFaceOpe(&given.scene.factory, &given.scene.topData, given.body, given.last);
     }},
    {"replace",
     [](Given& given) -> Operator {
       auto op = ZavCreateRiloShapeReplaceFaceOpe(&given.scene.factory, &given.scene.topData, given.body, given.first);
       op->SetSubstituteSkin(
           ZavBodyOf(given.scene.factory, ZavFaceOf(*FaceAt(given.scene.Block(300, 300, 50), {150, 150, 50}))));
       return op;
     }},
    {"split",
     [](Given& given) -> Operator {
       // The two points are corners, not a corner and sizes: the block ends at x 20, and that
       // side, from -100 to 200 in y and z, becomes the blade.
       ZavFace* blade = FaceAt(given.scene.Block({-100, -100, -100}, {20, 200, 200}), {20, 0, 0});
       return ZavCreateRiloShapeSplitOpe(&given.scene.factory, &given.scene.topData, given.body,
                                         ZavBodyOf(given.scene.factory, ZavFaceOf(*blade)), ZavDynSplit_BothSides);
     }},
    {"round",
     [](Given& given) -> Operator {
       auto op = ZavCreateRiloShapeFilletOpe(&given.scene.factory, &given.scene.topData, given.body);
       if (!given.edges.IsEmpty()) op->AppendRibbon(new ZavDynEdgeFilletRibbon({given.edges[1]}, {&given.two}));
       return op;
     }},
    {"bevel",
     [](Given& given) -> Operator {
       ZavListPtrZavEdge last;
       if (!given.edges.IsEmpty()) last = {given.edges[given.edges.Size()]};
       return ZavCreateRiloShapeChamferOpe(&given.scene.factory, &given.scene.topData, given.body, last, {},
                                           ZavDynChamfer_TwoLengths, 2, 3);
     }},
    {"subtract",
     [](Given& given) -> Operator {
       return ZavCreateRiloShapeSingleBooleanOpe(&given.scene.factory, &given.scene.topData, given.body,
                                                 given.scene.Block({-5, -5, -5}, {20, 20, 20}),
                                                 ZavClashSolver_Difference);
     }},
    {"share walls",
     [](Given& given) -> Operator {
       return ZavCreateRiloShapeSingleCompatibleOpe(&given.scene.factory, &given.scene.topData,
                                                    {given.body, given.scene.Block({-5, -5, -5}, {20, 20, 20})});
     }},
    {"bulge",
     [](Given& given) -> Operator {
       return ZavCreateRiloShapeCircularShapeOpe(given.scene.factory, given.scene.topData, *given.body, given.last, 2,
                                                 true);
     }},
    {"deform",
     [](Given& given) -> Operator {
       // The square term bends flat faces, so this is more than a linear map: 10, 10, 10 goes to
       // 11, 11, 10.1.
       struct Twist : ZavSpaceDeformationTopoMap {
         ZavMathPoint Map(const ZavMathPoint& p) const override {
           return {p.GetX() + 0.1 * p.GetZ(), p.GetY() * 1.1, p.GetZ() + 0.001 * p.GetX() * p.GetX()};
         }
       };
       // Static, as the operator gets the address and runs after this function has returned.
       static const Twist twist;
       return ZavCreateRiloTopDeformationOpe(&given.scene.factory, &given.scene.topData, given.body, &twist);
     }},
    {"new values",
     [](Given& given) -> Operator {
       auto op = ZavCreateManifoldEditor(&given.scene.factory, &given.scene.topData, given.body);
       op->RetrieveManifoldUpdaters(given.faces);
       ZavListPtrZavManifoldParameter all;
       op->GetManifoldParameters(all);
       // Adds 1 to what is there, so the new size stays near the old one. Parameters that are no
       // values give null and are left alone.
       for (ZavManifoldParameter* each : all)
         if (ZavManifoldValue* value = each->GetAsValue()) value->SetValue(value->GetValue() + 1);
       return op;
     }},
    {"symmetry",
     [](Given& given) -> Operator {
       return ZavCreateRiloShapeAutoMirrorOpe(&given.scene.factory, &given.scene.topData, given.body);
     }},
    {"rounds off",
     [](Given& given) -> Operator {
       return ZavCreateContextualRemoveOpe(&given.scene.factory, &given.scene.topData, given.body);
     }},
    {"defeature",
     [](Given& given) -> Operator {
       // Outlives the job for the same reason as the twist: the operator is handed a bare pointer.
       // The trials of one process share it, and each sets the same flags.
       static const auto options = ZavCreateDefeatureRunOptions();
       options->SetRecognizeFillets(true), options->SetSelectAllFilletFaces(true);
       options->SetRecognizeHoles(true), options->SetSelectAllFacesFromHoles(true);
       return ZavCreateDefeatureOpe(&given.scene.factory, &given.scene.topData, given.body, options.get());
     }},
    {"partition",
     [](Given& given) -> Operator {
       return ZavCreatefynAutoPartitioningOpe(&given.scene.factory, given.scene.topData, *given.body);
     }},
    {"feature tree",
     [](Given& given) -> Operator {
       return Operator(ZavCreateRefeatureOpe(&given.scene.factory, &given.scene.topData, given.body));
     }},
    {"renovation",
     [](Given& given) -> Operator {
       auto op = std::unique_ptr<ZavTopRenovateMeshBRep>(
           ZavCreateTopRenovateMeshBRep(&given.scene.factory, &given.scene.topData, given.body));
       // The shell is looked up by one of its faces, so a body without faces goes on with none
       // set.
       if (!given.faces.IsEmpty()) op->SetShell(given.body->GetShell(given.faces[1]));
       op->SetMode(ZavRmbMode_Renovation);
       return op;
     }},
};

struct Entry {
  const char* name;
  ZavBody* (*enter)(ZavGeoFactory& factory, const TopoDS_Shape& shape, const std::string& name);
  // Decides what Make counts as a failure. With true, the body on entry and the result of a
  // successful run must be sound; with false, crashes, endless work and foreign exceptions are
  // what is left.
  bool isSound;  // what comes through it
};
const Entry entries[] = {{"from a file", ZavSolidBodyOf, true}, {"as it is", ZavBodyOf, false}};

// A number taken apart. With 22 jobs and 2 entries there are 44 trials to a solid. Number 70 is
// solid 1; 70 % 44 is 26 and 26 / 22 is 1, so the entry is "as it is"; 70 % 22 is 4, the job
// "hollow".
struct Trial {
  const DamagedSolid& solid;
  const Entry& entry;
  const Job& job;

  static constexpr std::uint64_t PerSolid = std::size(entries) * std::size(jobs);
  // The number has to be below 44 times the count of solids. Nothing is built here: the damaged
  // solid is made when Make calls its function, so the process that reports can use a Trial just
  // for its name.
  explicit Trial(std::uint64_t number)
      : solid(GetDamagedSolids()[number / PerSolid]),
        entry(entries[number % PerSolid / std::size(jobs)]),
        job(jobs[number % std::size(jobs)]) {}
};

void Make(const Trial& trial) {
  // Declared outside the try block, so it is still there when the operator is destroyed, even on
  // the way out by an exception.
  Scene scene;
  try {
    ZavBody* body = trial.entry.enter(scene.factory, trial.solid.make(), "Damaged");
    // Checked before the job, so that an unsound entry is not put down to the operator. A ZavError
    // from the line above is a good end: the entry has refused the solid, and the job is not
    // tried.
    if (trial.entry.isSound && !IsValid(body)) throw std::logic_error("enters unsound");
    Given given(scene, body);
    const Operator op = trial.job.make(given);
    // A job that did its work itself gives null, and an answer other than 0 is a refusal; both
    // pass.
    if (op && op->Run() == 0 && trial.entry.isSound && op->GetResult() && !IsValid(op->GetResult()))
      throw std::logic_error("gives an unsound solid");
  } catch (const ZavError&) {
  }
}

}  // namespace

int main(int count, char** words) {
  // The last function tells where to go on after a failure. When "entry" fails at number 44, the
  // next trial is 66, the first of the other entry, as the 21 jobs between would begin with the
  // same failing step. After any other job it is the next number.
  return RunList(
      count, words, GetDamagedSolids().size() * Trial::PerSolid,
      [](std::uint64_t number) {
        const ZavHoxOutputCapture quiet;
        Make(Trial(number));
      },
      [](std::uint64_t number) {
        const Trial trial(number);
        return std::string(trial.solid.name) + ", " + trial.entry.name + ", " + trial.job.name;
      },
      [](std::uint64_t number) { return number % std::size(jobs) == 0 ? number + std::size(jobs) : number + 1; });
}
