// Operations on the colours and the shape of a picture. They work in place and throw for arguments that lead
// out of the picture.
#pragma once
#include "console/vision/imaging/PictureWork.h"

#include <array>

namespace console {

class cImgProcess : public PictureWork {
public:
    // Black and white in a pattern that keeps the brightness. Detection areas count its pixels, and their
    // thresholds are stored: each of them has to stay.
    void BlackWhite(ImageBits &picture);
    void GrayScale(ImageBits &picture);
    // The hue is one of mHLS_RGB.
    void Colourise(ImageBits &picture, float hue);
    // From 0 to 100; 50 changes nothing. The channel is 1 red, 2 green, 3 blue, 0 all.
    void ChangeBrightness(ImageBits &picture, int amount, int channel = 0);
    void ChangeContrast(ImageBits &picture, int amount, int channel = 0);
    void ChangeGamma(ImageBits &picture, int amount, int channel = 0);
    // As seen through the glass of a bathroom.
    void BathRoom(ImageBits &picture);
    // More percent: stronger noise in fewer pixels.
    void AddNoise(ImageBits &picture, int percent);
    // 255 leaves nothing, a negative amount brightens.
    void Fade(ImageBits &picture, int amount);
    void Melt(ImageBits &picture);
    void Negative(ImageBits &picture);
    void Relief(ImageBits &picture);
    // To those of mPalette; with the error diffused patterns stand for colours between them.
    void ReduceColors(ImageBits &picture, bool diffuseError);
    // Blocks of so many pixels, 0 is 3.
    void Pixelize(ImageBits &picture, int size);

    // Lenses around the middle. A radius of 0 reaches the corners; outside there is the background.
    void Caricature(ImageBits &picture, int radius, int background);
    void FishEye(ImageBits &picture, int radius, int background);
    void Swirle(ImageBits &picture, float twist, float radius, int background);

    enum FlipDirections { FlipVertical = 0, FlipHorizontal = 1 };
    void Flip(ImageBits &picture, int direction);
    enum RotateDirections { CounterClockwise = 0, Clockwise = 1 };
    void Rotate(ImageBits &picture, int direction);
    // Mixes neighbouring pixels.
    void Resample(ImageBits &picture, int width, int height);

private:
    using Strengths = std::array<std::array<uchar, 256>, 101>;
    template <typename Formula>
    static Strengths strengths(Formula formula);
    void change(ImageBits &picture, const Strengths &table, int amount, int channel);
    // The place of a pixel's source by its distance and angle from the middle.
    template <typename Lens>
    void warp(ImageBits &picture, float radius, int background, Lens lens);
};

} // namespace console
