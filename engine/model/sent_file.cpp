#include "engine/model/sent_file.h"

using namespace Qt::StringLiterals;

namespace {

// By ffmpeg's names; one that it doesn't know is no error.
constexpr auto films = "asf,av1,avi,dirac,dv,flv,gxf,h261,h263,h264,hevc,ivf,live_flv,m4v,matroska,mjpeg,mov,"
                       "mpeg,mpegts,mpegvideo,mpjpeg,mxf,nsv,nut,nuv,obu,ogg,rm,swf,vc1,vc1test,vivo,vvc,wtv,"
                       "yuv4mpegpipe"_L1;
constexpr auto sounds =
    "aa,aac,ac3,act,aiff,amr,amrnb,amrwb,ape,au,caf,dsf,dts,dtshd,eac3,flac,gsm,iff,"
    "libgme,libopenmpt,loas,mlp,mmf,mp3,mpc,mpc8,oma,qcp,sbc,shn,sox,spdif,tak,truehd,tta,"
    "voc,vqf,w64,wav,wv,xwma"_L1;
// image2 takes others by its file's own name, which is ours.
constexpr auto pictures =
    "apng,bmp_pipe,gif,ico,image2,j2k_pipe,jpeg_pipe,jpegxl_anim,jpegxl_pipe,pam_pipe,"
    "pbm_pipe,pcx_pipe,pgm_pipe,png_pipe,ppm_pipe,psd_pipe,qoi_pipe,tiff_pipe,webp_pipe"_L1;
constexpr auto subtitles = "aqtitle,ass,jacosub,lrc,microdvd,mpl2,mpsub,pjs,realtext,sami,scc,srt,stl,"
                           "subviewer,subviewer1,sup,tedcaptions,vplayer,webvtt"_L1;

} // namespace

QStringList sent_file_options()
{
    return {u"-protocol_whitelist"_s, u"file"_s, u"-format_whitelist"_s,
            QStringList{films, sounds, pictures, subtitles}.join(u',')};
}

QStringList sent_file_input(const QString &path)
{
    return sent_file_options() << u"-i"_s << u"file:"_s + path;
}
