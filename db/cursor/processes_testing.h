#pragma once

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <functional>
#include <new>

#include "platform/core/exceptions.h"

// For tests with several processes.

// Something that all of them see. T holds atomics and plain values, no pointers.
template <class T>
class TSharedMemory {
 public:
  TSharedMemory() {
    void* memory = mmap(nullptr, sizeof(T), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED) throw Exception("No memory to share");
    shared_ = new (memory) T{};
  }
  ~TSharedMemory() { munmap(shared_, sizeof(T)); }
  TSharedMemory(const TSharedMemory&) = delete;
  TSharedMemory& operator=(const TSharedMemory&) = delete;
  T* operator->() const { return shared_; }
  T& operator*() const { return *shared_; }

 private:
  T* shared_;
};

// Runs `work` in a process of its own. It has done well when `work` returns and no test has failed in it.
class TWorker {
 public:
  explicit TWorker(const std::function<void()>& work) : id_(fork()) {
    if (id_ != 0) return;
    try {
      work();
    } catch (const std::exception& error) {
      ADD_FAILURE() << error.what();
    }
    _exit(::testing::Test::HasFailure());
  }
  ~TWorker() {
    if (id_ > 0) Kill();
  }
  TWorker(const TWorker&) = delete;
  TWorker& operator=(const TWorker&) = delete;

  void Kill() {
    kill(id_, SIGKILL);
    Wait();
  }
  bool Wait() {
    int status = 0;
    waitpid(id_, &status, 0);
    id_ = -1;
    return WIFEXITED(status) && WEXITSTATUS(status) == 0;
  }

 private:
  pid_t id_;
};
