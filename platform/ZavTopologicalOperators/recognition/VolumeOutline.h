#pragma once
// A volume made of solids of a net, as it looks without the walls between them.

#include "TolerancesKernel.h"
#include "VolumeNet.h"

inline namespace kernel {

// What hangs together among things that are numbered from 0.
class Clusters {
 public:
  explicit Clusters(size_t count);
  void Join(int one, int other);
  int Of(int one);                        // the least number among those that hang together with it
  int Number(std::vector<int>& numbers);  // one number for all that hang together; how many there are

 private:
  std::vector<int> _Next;
};

struct VolumeOutline {
  static constexpr double Corner = 15 * ZavDegreeToRadian;    // what turns less goes straight on
  static constexpr double MostBend = 80 * ZavDegreeToRadian;  // of a side of a wall that has no other four
  struct Step {                                               // around a face
    int link;
    double angle;  // of the face, between this link and the next one
  };
  struct Face {
    int behind;                  // the neighbour that it touches, or VolumeNet::Outside
    std::vector<int> pieces;     // of the net
    std::vector<bool> isTurned;  // whose normals point inwards, by piece
    std::vector<Step> border;    // empty when it has several, or a pole
    bool isFourSided = false;
    int patch = 0;  // faces that go on smoothly have one number
    gp_XYZ area{};  // along the mean normal, which points outwards
  };
  struct Link {  // where two faces meet
    int edge;
    std::array<int, 2> faces;
    double least, most;  // angle within the material
  };

  // `ownerOf` names the volume of each solid of the net.
  VolumeOutline(const VolumeNet& net, const std::vector<int>& cells, const std::vector<int>& ownerOf);

  std::vector<Face> faces;
  std::vector<Link> links;
  int nbPatches = 0;
  bool isSound = true;  // it touches itself nowhere

 private:
  struct Piece {  // of the skin
    int face, behind;
    bool isTurned;  // its normal points inwards
  };
  struct Meeting {
    int edge, first, second;  // pieces
  };
  std::vector<Meeting> FindMeetings(const VolumeNet& net, const std::vector<Piece>& pieces);
  void JoinPieces(const VolumeNet& net, const std::vector<Piece>& pieces, const std::vector<Meeting>& meetings,
                  std::vector<int>& faceOf);
  void FindLinks(const VolumeNet& net, const std::vector<Meeting>& meetings, const std::vector<int>& faceOf,
                 const std::vector<int>& ownerOf, int own);
  void FindBorders(const VolumeNet& net);
  void FindPatches();
};

}  // namespace kernel
