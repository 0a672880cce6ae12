// libheif, loaded when the first HEIC file is read or written.
#pragma once

#include <libheif/heif.h>

#include <memory>

#include "platform/system/OptionalLibrary.h"

// The libheif functions in use, looked up at run time so that the program works without the
// library. Test the object before calling through it, as finalize() and the DRImageSource
// constructor do.
struct HeifLibrary : OptionalLibrary {
  static const HeifLibrary& Shared() {
    // C++ runs this initialisation once, even when several threads arrive together, so the others
    // wait until the library is loaded and set up.
    static const HeifLibrary library;
    return library;
  }
  HeifLibrary() : OptionalLibrary({"libheif.so.1"}) {
    // The member can be called only if the library was found.
    if (*this) heif_init(nullptr);
  }

  // libheif is reached through these members, so a function that is newly used needs its line
  // here.
  OPTIONAL_FUNCTION(heif_init);
  OPTIONAL_FUNCTION(heif_context_alloc);
  OPTIONAL_FUNCTION(heif_context_free);
  OPTIONAL_FUNCTION(heif_image_release);
  OPTIONAL_FUNCTION(heif_image_handle_release);
  OPTIONAL_FUNCTION(heif_image_get_plane);

  OPTIONAL_FUNCTION(heif_context_set_maximum_image_size_limit);
  OPTIONAL_FUNCTION(heif_context_set_max_decoding_threads);
  OPTIONAL_FUNCTION(heif_context_read_from_memory_without_copy);
  OPTIONAL_FUNCTION(heif_context_get_number_of_top_level_images);
  OPTIONAL_FUNCTION(heif_context_get_list_of_top_level_image_IDs);
  OPTIONAL_FUNCTION(heif_context_get_image_handle);
  OPTIONAL_FUNCTION(heif_image_handle_get_width);
  OPTIONAL_FUNCTION(heif_image_handle_get_height);
  OPTIONAL_FUNCTION(heif_image_handle_is_premultiplied_alpha);
  OPTIONAL_FUNCTION(heif_image_handle_get_list_of_metadata_block_IDs);
  OPTIONAL_FUNCTION(heif_image_handle_get_metadata_size);
  OPTIONAL_FUNCTION(heif_image_handle_get_metadata);
  OPTIONAL_FUNCTION(heif_decode_image);
  OPTIONAL_FUNCTION(heif_image_get_width);
  OPTIONAL_FUNCTION(heif_image_get_height);

  OPTIONAL_FUNCTION(heif_context_get_encoder_for_format);
  OPTIONAL_FUNCTION(heif_encoder_release);
  OPTIONAL_FUNCTION(heif_encoder_set_lossy_quality);
  OPTIONAL_FUNCTION(heif_encoder_set_parameter);
  OPTIONAL_FUNCTION(heif_image_create);
  OPTIONAL_FUNCTION(heif_image_add_plane);
  OPTIONAL_FUNCTION(heif_context_encode_image);
  OPTIONAL_FUNCTION(heif_context_add_exif_metadata);
  OPTIONAL_FUNCTION(heif_context_add_XMP_metadata);
  OPTIONAL_FUNCTION(heif_context_write);
};

// One deleter for the four kinds of object: the pointer's type picks the release function. A
// unique_ptr doesn't call it for null, so an empty owner never touches the library.
struct HeifRelease {
  void operator()(heif_context* context) const { HeifLibrary::Shared().heif_context_free(context); }
  void operator()(heif_image* image) const { HeifLibrary::Shared().heif_image_release(image); }
  void operator()(heif_image_handle* handle) const {
    HeifLibrary::Shared().heif_image_handle_release(handle);
  }
  void operator()(heif_encoder* encoder) const { HeifLibrary::Shared().heif_encoder_release(encoder); }
};
template <class T>
using HeifOwner = std::unique_ptr<T, HeifRelease>;

inline bool HeifSucceeded(const heif_error& error) { return error.code == heif_error_Ok; }

// The object that the call writes to its argument; null when the call fails.
template <class T, class Call>
HeifOwner<T> HeifMake(const Call& call) {
  // The call gets a T** to fill. The owner takes the object at once, so callers can return early
  // without releasing anything.
  T* object = nullptr;
  return HeifOwner<T>(HeifSucceeded(call(&object)) ? object : nullptr);
}
