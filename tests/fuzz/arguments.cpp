// Gives values that make no sense to operators and factories, on a sound solid: arguments [FIRST [LAST]]. Exit status 1
// when one ended the process, never came to an end, threw anything but the library's errors, or gave an unsound solid.

#include <limits>
#include <sstream>

#include "Solids.h"
#include "Trials.h"
#include "ZavContextualRemoveOpe.h"
#include "ZavDefeatureOpe.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavManifoldEditor.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeCircularShapeOpe.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavTopRenovateMeshBRep.h"

namespace {

// A trial's number is the call's place times 14 plus the place in this table, so an entry put in
// or taken out changes what printed numbers mean. Number 31 is call 2 with value 3: a turn by the
// largest double.
constexpr double values[] = {std::numeric_limits<double>::quiet_NaN(),
                             std::numeric_limits<double>::infinity(),
                             -std::numeric_limits<double>::infinity(),
                             std::numeric_limits<double>::max(),
                             std::numeric_limits<double>::denorm_min(),
                             1e20,
                             1e7,
                             -1e7,
                             1e4,
                             -1e4,
                             1e-4,
                             1e-9,
                             0,
                             -1};

// A block with a hole and a round edge.
struct Given {
  // Members are initialised in this order, and the later ones need the earlier: the pointers reach
  // into this scene, the body is built in it, and the faces and the edge are looked up on the
  // body. A copy would go on pointing into the scene of the first.
  Scene scene;
  ZavGeoFactory* factory = &scene.factory;
  const ZavTopData* data = &scene.topData;
  ZavBody* body = scene.Filleted(scene.Drilled(scene.Block(100, 60, 40), {{50, 30, 8}}), {{50, 0, 40}}, 5);
  // The points follow from the body's measures and must change with them. The hole stands at 50,
  // 30 with radius 8, so 58, 30, 20 is on its wall. The round edge of radius 5 has its axis at y 5
  // and z 35; the point given is 3.5 from it both ways, 4.95 in all, close to the radius.
  ZavListPtrZavFace side{FaceAt(body, {100, 30, 20})}, hole{FaceAt(body, {58, 30, 20})},
      round{FaceAt(body, {50, 1.5, 38.5})};
  ZavEdge* edge = EdgeNear(body, {100, 60, 20});
};
using Operator = std::unique_ptr<ZavTopOperator>;

struct Call {
  const char* name;
  // Answers an operator that Make still has to run, or null when the call itself was the whole
  // trial.
  std::function<Operator(Given& given, double value)> make;
};

Operator Moved(Given& given, const ZavMathTransformation& way) {
  return ZavCreateRiloShapeTransformFaceOpe(given.factory, given.data, given.body, given.side, way);
}
// The operator starts with the plain value 1 on the wall of the hole, then gets the value under
// trial. That happens before the pointer is turned into the common type, while the setters of this
// kind of operator can still be reached.
template <class Set>
std::function<Operator(Given&, double)> Offset(Set set) {
  return [=](Given& given, double value) {
    auto op = ZavCreateRiloShapeThicknessFaceOpe(given.factory, given.data, given.body, given.hole, 1);
    set(*op, value);
    return Operator(std::move(op));
  };
}
template <class Make>
std::function<Operator(Given&, double)> Made(Make make) {
  return [=](Given& given, double value) {
    // What the factory makes is not looked at. Such a trial fails by a crash, by endless work or
    // by an exception other than ZavError.
    make(given.scene.factory, value);
    return Operator();
  };
}

const Call calls[] = {
    {"a move", [](Given& given, double value) { return Moved(given, By(value, 0)); }},
    {"a move aside", [](Given& given, double value) { return Moved(given, By(1, value, value)); }},
    {"a turn",
     [](Given& given, double value) {
       return Moved(given, {ZavMathLine({100, 30, 0}, {0, 0, 1}), value});
     }},
    {"a scale",
     [](Given& given, double value) {
       return Moved(given, {ZavMathPoint(0, 0, 0), value});
     }},
    {"copies",
     [](Given& given, double value) {
       auto op = ZavCreateRiloShapeTransformFaceOpe(given.factory, given.data, given.body, given.hole, By(value, 0));
       op->SetNbDuplicatedInstances(3, true);
       return Operator(std::move(op));
     }},
    {"an offset", Offset([](auto& op, double value) { op.SetThicknessValue(value); })},
    {"a wall", Offset([](auto& op, double value) { op.SetShellValues(value, 0); })},
    {"a wall on both sides", Offset([](auto& op, double value) { op.SetShellValues(1, value); })},
    {"an angle",
     [](Given& given, double value) {
       auto op = ZavCreateRiloShapeDraftFaceOpe(given.factory, given.data, given.body, given.side, value);
       // The neutral face is the bottom, touched at 20, 30 because 50, 30 would be in the hole.
       op->SetNeutral({FaceAt(given.body, {20, 30, 0})});
       return Operator(std::move(op));
     }},
    {"a neutral plane",
     [](Given& given, double value) {
       auto op = ZavCreateRiloShapeDraftFaceOpe(given.factory, given.data, given.body, given.side, .1);
       op->SetNeutral(ZavMathPlane({0, 0, value}, {0, 0, 1}));
       return Operator(std::move(op));
     }},
    {"a radius",
     [](Given& given, double value) {
       auto op = ZavCreateRiloShapeFilletOpe(given.factory, given.data, given.body);
       ZavDynFilletRadius radius(value);
       op->AppendRibbon(new ZavDynEdgeFilletRibbon({given.edge}, {&radius}));
       return Operator(std::move(op));
     }},
    {"a bevel",
     [](Given& given, double value) {
       return Operator(ZavCreateRiloShapeChamferOpe(given.factory, given.data, given.body, {given.edge}, {},
                                                    ZavDynChamfer_TwoLengths, value, 3));
     }},
    {"a cap",
     [](Given& given, double value) {
       ZavBody* rod = given.scene.Cylinder(0, 0, 10, 40);
       return Operator(ZavCreateRiloShapeCircularShapeOpe(*given.factory, *given.data, *rod, {FaceAt(rod, {0, 0, 40})},
                                                          value, true));
     }},
    {"a new radius of a feature",
     [](Given& given, double value) {
       auto editor = ZavCreateManifoldEditor(given.factory, given.data, given.body);
       editor->RetrieveManifoldUpdaters(given.round);
       ZavListPtrZavManifoldParameter parameters;
       editor->GetManifoldParameters(parameters);
       // Each size found gets the same value. GetAsValue gives null for a parameter that is no
       // value, and that one is passed over.
       for (ZavManifoldParameter* each : parameters)
         if (ZavManifoldValue* size = each->GetAsValue()) size->SetValue(value);
       return Operator(std::move(editor));
     }},
    {"a deviation",
     [](Given& given, double value) {
       auto op = ZavCreateRiloShapeEraseFaceOpe(given.factory, given.data, given.body, given.round);
       op->SetAllowLocalRegularization(1), op->SetMaxDeviationAllowed(value);
       return Operator(std::move(op));
     }},
    {"radii of features",
     [](Given& given, double value) {
       // Static, because the operator is given a bare pointer and runs after this function has
       // returned. The options are therefore shared by the trials of one process, and each trial
       // has to set what it relies on.
       static const auto options = ZavCreateDefeatureRunOptions();
       options->SetRecognizeFillets(true), options->SetSelectAllFilletFaces(true);
       options->SetFilletRadiusInterval(0, value);
       return Operator(ZavCreateDefeatureOpe(given.factory, given.data, given.body, options.get()));
     }},
    {"radii of fillets",
     [](Given& given, double value) {
       auto op = ZavCreateContextualRemoveOpe(given.factory, given.data, given.body);
       // The value is the lower end here, so 1e4 and more turn the interval round. In the trial of
       // features above it is the upper end over 0, where negative values do that.
       op->SetFilletRadiusInterval(value, 10);
       return Operator(std::move(op));
     }},
    {"a point", Made([](ZavGeoFactory& factory, double value) {
       factory.CreateVertex({value, 0, 0});
     })},
    {"a plane", Made([](auto& factory, double value) {
       factory.CreatePlane(ZavMathPlane({value, 0, 0}, {0, value, 1}));
     })},
    {"a cylinder", Made([](auto& factory, double value) { factory.CreateCylinder({}, value); })},
    {"a cone", Made([](auto& factory, double value) { factory.CreateCone({}, value); })},
    {"a ball", Made([](auto& factory, double value) { factory.CreateSphere({}, value); })},
    {"a ring",
     Made([](auto& factory, double value) { factory.CreateTorus({}, value, 1), factory.CreateTorus({}, 9, value); })},
    {"a line", Made([](auto& factory, double value) {
       factory.CreateLine({}, {value, 0, 0});
     })},
    {"a circle", Made([](auto& factory, double value) { factory.CreateCircle({}, value); })},
    {"a resolution", [](Given&, double value) { return ZavGeoFactory(value), Operator(); }},
    {"a place to ask for",
     [](Given& given, double value) {
       given.body->Locate({value, 1, 1});
       return Operator();
     }},
};

// ZavError is a refusal and passes. Anything else finds no handler, aborts the process and is
// reported as "throws", and the unsound solid below is told in the same way.
void Make(const Call& call, double value) {
  try {
    // Built anew for each trial, so that nothing an operator did to the body reaches the next one.
    // It is declared before the operator and so outlives it.
    Given given;
    const Operator op = call.make(given, value);
    // An answer other than 0 is a refusal like ZavError, and whatever solid there is then goes
    // unchecked.
    if (op && op->Run() == 0 && op->GetResult() && !IsValid(op->GetResult()))
      throw std::logic_error("gives an unsound solid");
  } catch (const ZavError&) {
  }
}

}  // namespace

int main(int count, char** words) {
  const auto callOf = [](std::uint64_t number) -> const Call& { return calls[number / std::size(values)]; };
  const auto valueOf = [](std::uint64_t number) { return values[number % std::size(values)]; };
  return RunList(
      count, words, std::size(calls) * std::size(values),
      [&](std::uint64_t number) {
        // Made inside the process that makes the trials, so the one that prints the reports has no
        // capture of its own.
        const ZavHoxOutputCapture quiet;
        Make(callOf(number), valueOf(number));
      },
      [&](std::uint64_t number) {
        std::ostringstream text;
        text << callOf(number).name << " of " << valueOf(number);
        return text.str();
      });
}
