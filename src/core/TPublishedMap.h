// Values that are computed when their key is first asked for, on any thread, and then stay as they are.
#pragma once

#include <memory>

#include "platform/plinth/TPublished.h"

// A list that is read without a lock, for few keys. Threads that compute a value at the same time all get
// that of the first one to finish.
template <class Key, class Value>
class TPublishedMap {
 public:
  template <class Make>
  const Value& get(const Key& key, const Make& make) const {
    const Link* link = &fFirst;
    for (const Node* node; (node = link->get()); link = &node->next) {
      if (node->key == key) return node->value;
    }
    return add(link, key, make);
  }

 private:
  struct Node;
  using Link = TPublished<std::unique_ptr<Node>>;
  struct Node {
    Key key;
    Link next;
    Value value;
  };

  // Another thread may take the end of the list for another key: then the search goes on behind that one.
  template <class Make>
  [[gnu::noinline]] static const Value& add(const Link* link, const Key& key, const Make& make) {
    for (;;) {
      const Node* const node = link->get([&] { return std::unique_ptr<Node>(new Node{key, {}, make()}); });
      if (node->key == key) return node->value;
      link = &node->next;
    }
  }

  Link fFirst;
};
