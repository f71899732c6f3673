#!/usr/bin/env python3
"""Makes gallop.wav, the sound at the program's start: a horse comes past at a gallop.

Each hoofbeat is a dull thump of the ground, a hollow knock of the hoof and a little grit. Four of them fall close
together, then all feet are in the air. Run it after a change: ./gallop.py
"""
import math
import random
import struct
import wave
from pathlib import Path

RATE = 11025      # samples a second
LENGTH = 1.9      # seconds
STRIDE = 0.44     # from one stride to the next
BEATS = [(0.00, 0.80, 1.00), (0.085, 0.70, 1.08), (0.17, 0.90, 0.94), (0.255, 1.00, 0.88)]  # time, force, pitch

rng = random.Random(7)
sound = [0.0] * int(RATE * LENGTH)


def hoofbeat(start, force, pitch):
    grit = 0.0
    for i in range(int(0.12 * RATE)):
        at = int(start * RATE) + i
        if at >= len(sound):
            return
        t = i / RATE
        thump = math.sin(2 * math.pi * (70 + 60 * math.exp(-t * 60)) * pitch * t) * math.exp(-t * 34)
        knock = math.sin(2 * math.pi * 620 * pitch * t) * math.exp(-t * 95)
        knock += 0.5 * math.sin(2 * math.pi * 1130 * pitch * t) * math.exp(-t * 140)
        grit += 0.45 * (rng.uniform(-1, 1) - grit)  # noise without its highest tones
        rise = min(1.0, i / 12)
        sound[at] += force * rise * (0.9 * thump + 0.35 * knock + 0.5 * grit * math.exp(-t * 70))


start = 0.02
while start + BEATS[-1][0] + 0.1 < LENGTH:
    nearness = math.sin(math.pi * min(1.0, (start + 0.25) / LENGTH)) ** 0.8
    for time, force, pitch in BEATS:
        hoofbeat(start + time + rng.uniform(-0.006, 0.006), force * nearness, pitch * rng.uniform(0.97, 1.03))
    start += STRIDE

loudest = max(abs(value) for value in sound)
samples = [round(value / loudest * 26000) for value in sound]
with wave.open(str(Path(__file__).with_name("gallop.wav")), "wb") as file:
    file.setnchannels(1)
    file.setsampwidth(2)
    file.setframerate(RATE)
    file.writeframes(struct.pack(f"<{len(samples)}h", *samples))
