/*
 * Draws a portrait into an image and records where its features lie, both from the same box, so
 * that landmarks and pixels agree without a detector being run. The constructor lays out the
 * points, paints, and then builds the skin mask; the mask has to come last because it is built
 * from the painted image and the face list.
 */
#pragma once

#include "engine/face_masks.h"
#include "engine/kernel_maths.h"

#include <random>

// A drawn face with shaded, rough skin, spots, shine and features, before a green wall.
struct Portrait {
    ImageBuffer image;
    FaceList faces;
    BytePlane skin;

    Portrait(int width, int height) : image(width, height) {
        FaceRecord face;
        face.centre_x = width * 0.5f;
        face.centre_y = height * 0.5f;
        face.box_w = face.face_w = width * 0.42f;
        face.box_h = face.face_h = height * 0.78f;
        face.box_x = face.centre_x - face.box_w / 2;
        face.box_y = face.centre_y - face.box_h / 2;
        // Takes fractions of the face box: at width 100 the box is 42 wide and starts at 29, so x
        // = 0.5 lands on 50.
        const auto add = [&](float x, float y) {
            face.points.push_back({face.box_x + x * face.box_w, face.box_y + y * face.box_h});
        };
        // Half an ellipse, from (0, 0.35) through its lowest point (0.5, 1) at i = 10 to (1,
        // 0.35).
        for (int i = 0; i < 21; ++i) {
            const float angle = 3.14159f * float(i) / 20;
            add(0.5f - 0.5f * std::cos(angle), 0.35f + 0.65f * std::sin(angle));
        }
        // Copied while the list holds just these 21 points; the later ones do not belong to the
        // outline.
        face.contour = face.points;
        for (const float x : {0.15f, 0.42f, 0.58f, 0.85f})
            add(x, 0.2f);
        for (const float centre : {0.3f, 0.7f})
            for (const auto &[x, y] :
                 {std::pair(-0.08f, 0.f), {-0.04f, -0.03f}, {0.04f, -0.03f}, {0.08f, 0.f}, {0.f, 0.03f}})
                add(centre + x, 0.31f + y);
        for (const auto &[x, y] : {std::pair(0.5f, 0.3f), {0.42f, 0.55f}, {0.5f, 0.58f}, {0.58f, 0.55f}})
            add(x, y);
        for (int i = 0; i < 10; ++i)
            add(0.5f - 0.17f * std::cos(0.6283f * float(i)), 0.75f - 0.05f * std::sin(0.6283f * float(i)));
        // The lips have to be added last, since they are picked as the final ten of the 49 points.
        face.inner_lips.assign(face.points.end() - 10, face.points.end());
        faces = {face};
        paint(face);
        skin = build_skin_mask(image, faces);
    }

    void paint(const FaceRecord &face) {
        std::mt19937 random(7);
        std::normal_distribution<float> rough(0, 2);
        struct Spot {
            float x, y, radius;
        };
        std::vector<Spot> spots;
        for (int i = 0; i < 60; ++i)
            spots.push_back({face.box_x + face.box_w * float(random() % 1000) / 1000,
                             face.box_y + face.box_h * float(random() % 1000) / 1000,
                             1 + 1.5f * size_scale(image.width, image.height) * float(random() % 100) / 100});
        for (int y = 0; y < image.height; ++y)
            for (int x = 0; x < image.width; ++x) {
                uint8_t *const pixel = image.row(y) + x * 4;
                const float nx = (float(x) - face.centre_x) / (0.5f * face.face_w),
                            ny = (float(y) - face.centre_y) / (0.5f * face.face_h);
                // A distance below 1 lies inside the face's ellipse. One noise value serves all
                // three colours, so it roughens the brightness without tinting.
                const float distance = nx * nx + ny * ny, noise = rough(random);
                float b = 70, g = 120, r = 80;
                if (distance < 1) {
                    const float light = 25 * nx - 20 * ny + (nx > 0.3f && ny < -0.5f ? 45 : 0);
                    // Red and blue move in opposite directions by up to 14, while green keeps
                    // still.
                    const float blotch =
                        14 * std::sin(24 * float(x) / image.width) * std::sin(20 * float(y) / image.height);
                    b = 120 + light - blotch, g = 148 + light, r = 195 + light + blotch;
                }
                // Overlapping spots add up: under two of them blue loses 70.
                for (const Spot &spot : spots)
                    if (distance < 1 && std::hypot(float(x) - spot.x, float(y) - spot.y) < spot.radius)
                        b -= 35, g -= 38, r -= 18;
                pixel[0] = to_byte(b + noise), pixel[1] = to_byte(g + noise), pixel[2] = to_byte(r + noise),
                pixel[3] = 255;
            }
    }
};
