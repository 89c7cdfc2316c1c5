#pragma once
#include <algorithm>
#include <numeric>
#include <vector>

inline namespace kernel {

// Things numbered from 0 that are joined into groups, in nearly constant time. A group is named after its lowest
// member.
class Groups {
 public:
  explicit Groups(size_t count) : _Parent(count) { std::iota(_Parent.begin(), _Parent.end(), 0); }

  int Find(int i) {
    while (_Parent[i] != i) i = _Parent[i] = _Parent[_Parent[i]];
    return i;
  }
  void Join(int a, int b) {
    a = Find(a), b = Find(b);
    _Parent[std::max(a, b)] = std::min(a, b);
  }
  // The members of every group, in rising order, groups by their lowest member.
  std::vector<std::vector<int>> Members() {
    std::vector<std::vector<int>> groups;
    std::vector<int> place(_Parent.size(), -1);
    for (int i = 0; i < static_cast<int>(_Parent.size()); ++i) {
      int& at = place[Find(i)];
      if (at < 0) at = static_cast<int>(groups.size()), groups.emplace_back();
      groups[at].push_back(i);
    }
    return groups;
  }

 private:
  std::vector<int> _Parent;
};

template <class T>
void AddOnce(std::vector<T>& list, const T& value) {
  if (std::find(list.begin(), list.end(), value) == list.end()) list.push_back(value);
}

}  // namespace kernel
