// Things that the files of the module share.
#pragma once
#include <stdexcept>
#include <string>

#include "engine/video/VideoModule.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/imgutils.h>
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

namespace Drovix::Engine {

// Turns negative FFmpeg codes into exceptions. Other results pass through, so a call that returns
// an index can be used in place.
inline int Check(int p_result) {
    if (p_result >= 0) return p_result;
    char text[AV_ERROR_MAX_STRING_SIZE] = "";
    av_strerror(p_result, text, sizeof text);
    throw std::runtime_error(text);
}

std::unique_ptr<IVideoWriter> CreateMp4(const char* p_file, const VideoFormat& p_format);

}
