/*
 * Checks when the containers grow, shrink, refuse, report and end their items. The fixture writes
 * one log: OnDelete adds the letter of an item, or "0" for null, and the destructor of a thing
 * adds "~" and its letter. "a~a" thus means reported and then ended, while a lone "a" means only
 * reported.
 */
#include "controls/themed/base/containers.h"

#include <gtest/gtest.h>

namespace {

struct Containers : testing::Test {
  struct TThing : TObject {
    TThing(std::string& log, char name) : log(log), name(name) {}
    ~TThing() override { (log += '~') += name; }
    std::string& log;
    char name;
  };
  // Answers a TObject*, the type in which the containers read their pointers back.
  TObject* Thing(char name) { return new TThing(log, name); }
  template <class T>
  void Own(T& container) {
    container.AutoClearObjects = true;
    container.OnDelete = [this](TObject*, void* item) { log += item ? static_cast<TThing*>(item)->name : '0'; };
  }
  std::string log;
};

TEST_F(Containers, ArrayGrowsWhereItIsWritten) {
  {
    TElArray array;
    Own(array);
    array.Put(5, Thing('a'));
    EXPECT_TRUE(array.Count() == 6 && !array[4] && !array[100]);
    // The same pointer again: nothing may enter the log here.
    array.Put(5, array[5]);
    array.Put(5, Thing('b'));
    array.Insert(0, Thing('c'));
    array.Exchange(0, 6);
    // The exchange has brought 'b' to the front, so it goes now, and 'c' is left for the
    // destructor at the end of the block.
    array.Delete(0);
    EXPECT_THROW(array[-1], EElArrayError);
    EXPECT_THROW(array.Delete(6), EElArrayError);
    EXPECT_THROW(array.Insert(7, nullptr), EElArrayError);
    EXPECT_THROW(array.SetCapacity(5), EElArrayError);
    EXPECT_THROW(array.Put(0x7FFFFFFF, nullptr), EElArrayError);
  }
  EXPECT_EQ(log, "a~ab~bc~c");
}

TEST_F(Containers, ListEndsOnlyWhatIsDeletedSingly) {
  // Lives on the stack, so it may leave the list only by DeleteRange and Remove, which end
  // nothing.
  TThing kept(log, 'k');
  TElList list;
  Own(list);
  list.Add(&kept), list.Add(nullptr), list.Add(&kept), list.Add(Thing('a')), list.Add(nullptr);
  try {
    // Both indexes exist; it is their order that is refused, and the message names the last one.
    list.DeleteRange(2, 1);
    ADD_FAILURE();
  } catch (const EElListError& error) {
    EXPECT_EQ(error.Message(), "List index [1] out of bounds...");
  }
  list.DeleteRange(0, 1);
  EXPECT_TRUE(list.Remove(&kept) == 0 && list.Remove(&kept) == -1);
  list.Clear();
  EXPECT_EQ(log, "k0ka~a0");
}

TEST_F(Containers, AnObjectThatRefusesToEndIsNotHeard) {
  struct TStubborn : TComponent {
    using TComponent::TComponent;
    void BeforeDestruction() override {
      // Refuses the first time only, so that `stubborn` can still end the object when the test is
      // over.
      if (++asked == 1) Abort();
    }
    int asked = 0;
  };
  TOwned<TStubborn> stubborn(new TStubborn(nullptr));
  TElList list;
  list.AutoClearObjects = true;
  list.Add(static_cast<TObject*>(stubborn.get()));
  list.Delete(0);
  EXPECT_EQ(stubborn->asked, 1);
}

TEST_F(Containers, RoomGrowsAndShrinks) {
  TElList list, copy;
  std::vector<int> capacities;
  while (list.Count() < 1100) {
    list.Add(&list);
    if (capacities.empty() || capacities.back() != list.Capacity()) capacities.push_back(list.Capacity());
  }
  EXPECT_EQ(capacities, (std::vector{1, 4, 13, 40, 121, 364, 1093, 2373}));
  copy.Assign(list);
  EXPECT_TRUE(copy.Count() == 1100 && copy.Capacity() == 2373 && copy.Last() == &list);

  TElStack stack;
  stack.SetCapacity(16);
  for (int& one : capacities) stack.Push(&one);
  // The pop leaves 7 items, less than half of 16, so the capacity falls to 8. A capacity of 6 is
  // then too small for them.
  EXPECT_TRUE(stack.Pop() == &capacities[7] && stack.Capacity() == 8 && stack.GetItem(0) == &capacities[0]);
  EXPECT_THROW(stack.SetCapacity(6), EElStackError);
  EXPECT_THROW(TElStack().Pop(), EElStackError);
}

}  // namespace
