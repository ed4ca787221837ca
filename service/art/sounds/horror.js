const higher = 0; // semitones
const beat = 0.85; // seconds

const lead = { oscillator: { type: 'sine' }, envelope: { attack: 0.01, decay: 0.9, sustain: 0.05, release: 1.4 } };
const pad = {
  oscillator: { type: 'fattriangle', count: 3, spread: 45 },
  envelope: { attack: 1.2, sustain: 0.8, release: 2 },
};
const bass = { oscillator: { type: 'triangle' }, envelope: { attack: 0.01, sustain: 0.6, release: 0.3 } };

// One voice each: its loudness in decibels, and its notes with their length in beats.
const voices = [
  [lead, -13, 'B5:1 G5:1 E5:1 C6:1 A5:1 F5:1 B5:1 E6:1 D6:1 A5:2 F5:1 B5:1 G5:1 E5:2'],
  [pad, -21, 'B3:3 C4:3 B3:3 D4:3 B3:4'],
  [pad, -21, 'G3:3 A3:3 G3:3 A3:3 G3:4'],
  [pad, -21, 'E3:3 F3:3 E3:3 F3:3 E3:4'],
  [bass, -12, 'E2:3 F2:3 E2:3 D2:3 E2:4'],
];

const room = new Tone.Reverb({ decay: 4, wet: 0.6 }).toDestination();
await room.ready;
const start = Tone.now() + 0.1;
const players = voices.map(([sound, loudness, notes]) => {
  const player = new Tone.Synth(sound).connect(room);
  player.volume.value = loudness;
  let at = start;
  for (const note of notes.split(' ')) {
    const [name, beats] = note.split(':');
    player.triggerAttackRelease(Tone.Frequency(name).transpose(higher), beats * beat * 0.95, at);
    at += beats * beat;
  }
  return player;
});

await new Promise((resolve) => setTimeout(resolve, 15500));
for (const part of [...players, room]) part.dispose();
