#pragma once

#include <QImage>
#include <QList>
#include <QString>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}

/// A movie as FFmpeg's libraries see it. Empty when they cannot read it.
class MovieReader
{
public:
    explicit MovieReader(const QString& file)
    {
        av_log_set_level(AV_LOG_ERROR);
        AVFormatContext* format = nullptr;
        if (avformat_open_input(&format, file.toUtf8().constData(), nullptr, nullptr) != 0) {
            return;
        }
        if (avformat_find_stream_info(format, nullptr) >= 0 && format->nb_streams == 1) {
            readStream(format, format->streams[0]);
        }
        avformat_close_input(&format);
    }

    /// Without decoding them.
    static int countFrames(const QString& file)
    {
        AVFormatContext* format = nullptr;
        int count = 0;
        if (avformat_open_input(&format, file.toUtf8().constData(), nullptr, nullptr) == 0) {
            AVPacket* packet = av_packet_alloc();
            for (; av_read_frame(format, packet) >= 0; ++count) {
                av_packet_unref(packet);
            }
            av_packet_free(&packet);
            avformat_close_input(&format);
        }
        return count;
    }

    QSize size() const { return _size; }
    double framesPerSecond() const { return _framesPerSecond; }
    /// As the header says.
    int announcedFrames() const { return _announcedFrames; }
    const QList<QImage>& frames() const { return _frames; }

private:
    void readStream(AVFormatContext* format, const AVStream* stream)
    {
        _size = {stream->codecpar->width, stream->codecpar->height};
        _framesPerSecond = av_q2d(stream->avg_frame_rate);
        _announcedFrames = int(stream->nb_frames);
        const AVCodec* codec = avcodec_find_decoder(stream->codecpar->codec_id);
        AVCodecContext* decoder = avcodec_alloc_context3(codec);
        avcodec_parameters_to_context(decoder, stream->codecpar);
        avcodec_open2(decoder, codec, nullptr);
        AVPacket* packet = av_packet_alloc();
        AVFrame* picture = av_frame_alloc();
        while (av_read_frame(format, packet) >= 0) {
            avcodec_send_packet(decoder, packet);
            av_packet_unref(packet);
            takePictures(decoder, picture);
        }
        avcodec_send_packet(decoder, nullptr);
        takePictures(decoder, picture);
        av_frame_free(&picture);
        av_packet_free(&packet);
        avcodec_free_context(&decoder);
    }

    void takePictures(AVCodecContext* decoder, AVFrame* picture)
    {
        while (avcodec_receive_frame(decoder, picture) >= 0) {
            QImage image(picture->width, picture->height, QImage::Format_RGB32);
            SwsContext* converter = sws_getContext(
                picture->width, picture->height, AVPixelFormat(picture->format), image.width(), image.height(),
                AV_PIX_FMT_BGRA, SWS_POINT, nullptr, nullptr, nullptr);
            uchar* const target[] = {image.bits()};
            const int lineLength[] = {image.bytesPerLine()};
            sws_scale(converter, picture->data, picture->linesize, 0, picture->height, target, lineLength);
            sws_freeContext(converter);
            _frames.append(image);
        }
    }

    QSize _size;
    double _framesPerSecond = 0;
    int _announcedFrames = 0;
    QList<QImage> _frames;
};
