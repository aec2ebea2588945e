#pragma once

// For objects that must work before and after every static object: they are made at first use, deleted when the library
// is unloaded or the process has destroyed all its static objects, the last made first.
void VekDeleteAtUnload(void (*destroy)(void*), void* object);

template <class T>
T& VekLasting() {
  static T* const object = [] {
    T* made = new T;
    VekDeleteAtUnload([](void* old) { delete static_cast<T*>(old); }, made);
    return made;
  }();
  return *object;
}
