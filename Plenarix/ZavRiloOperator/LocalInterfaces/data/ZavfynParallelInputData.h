#pragma once
#include "ZavfynInputs.h"

// Faces or edges that are copied at a distance, several times over, on one side or on both.
class ZavfynParallelInputData : public ZavfynStreamableAlgoElt {
 public:
  enum Type : int { Nothing = 0, Faces = 1, Edges = 2 };
  struct Data {
    ZavBody* body = nullptr;  // that holds the cells
    ZavListPtrZavFace faces = {};
    ZavListPtrZavEdge edges = {};
    double offset = 0;  // of the first instance, and between two
    int instances = 1;  // on each side
    ZavBody* support = nullptr;
    int type = Nothing;
    void Exchange(ZavOperatorRecord& record);
  };
  ZavfynParallelInputData(ZavfynPersistentContext* context, ZavfynChainMaster* chain, const Data& given);
  ZavfynParallelInputData(ZavfynPersistentContext* context, ZavfynChainMaster* chain)  // to be read
      : ZavfynStreamableAlgoElt(context, chain, false) {}

  // An input in a chain for these cells, or new values for the one that is there. True when it is new. Inputs of faces
  // stand before those of edges.
  static bool Append(ZavfynPersistentContext* context, ZavfynChainMaster* chain, const Data& given,
                     const ZavListPtrZavFace& support, bool streamed = true);

  const Data& GetData() const { return _Data; }
  bool HasSameCells(const Data& other) const;
  void SetCells(const ZavListPtrZavFace& faces, const ZavListPtrZavEdge& edges) {
    _Data.faces = faces, _Data.edges = edges;
  }
  void GetInputCells(ZavListPtrZavCell& cells) const;
  void SetOffsetValue(double offset) { _Data.offset = offset; }
  void SetNbInstances(int instances) { _Data.instances = instances; }
  void SetInputPersistentBody(ZavPersistentBody* body);
  // What parallel curves lie on: the faces of a body, or faces alone. 0 when the body is the support already.
  int SetSupportBody(ZavBody* support);
  void SetSupportCells(const ZavListPtrZavFace& support) { _SupportFaces = support, _Data.support = nullptr; }
  const ZavListPtrZavFace& GetSupportCells() const { return _SupportFaces; }

  // Take the cells out of the input body, once: S_OK, then S_FALSE; E_FAIL for cells of the other kind, and for edges
  // that are not one wire.
  HRESULT CreateInvertedExtract();     // faces, with their normals out of a solid
  HRESULT CreateExtractedCurveBody();  // edges
  ZavPersistentBody* GetExtractedPersistentBody() const { return _Extract; }

  // All instances in one body; null when one of them fails, and the infrastructure's last error tells why. Positive
  // offsets of faces lead out of a solid, those of edges into the face that carries the parallel curves.
  ZavPersistentBody* ComputeParallelResult(bool bothSides);

  struct Receiver {
    virtual ~Receiver() = default;
    virtual void AppendFaces(ZavBody* body, const ZavListPtrZavFace& faces, double offset, int instances) = 0;
    virtual void AppendEdges(ZavBody* body, const ZavListPtrZavEdge& edges, double offset, int instances,
                             ZavBody* support) = 0;
  };
  void DumpObj(ZavHoxOutput& output, short level = 0, short mode = 0) const override;
  void WriteInputData(ZavMathStream& stream) const override;
  void ReadRecord(ZavMathStream& stream, const ZavGeoFactory& factory, double scale) override;
  void AppendTo(ZavPersistentOperator& op) const override;

 private:
  static void PutEdgesLast(ZavfynPersistentContext* context, ZavfynChainMaster* chain);
  ZavPersistentBody* ComputeInstance(double distance);
  int ComputeParallelSide() const;

  Data _Data;
  ZavListPtrZavFace _SupportFaces;
  ZavPersistentBody *_InputBody = nullptr, *_Extract = nullptr;
};
