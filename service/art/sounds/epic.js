const higher = 0; // semitones
const beat = 0.6; // seconds

const lead = {
  oscillator: { type: 'fatsawtooth', count: 3, spread: 14 },
  envelope: { attack: 0.06, sustain: 0.7, release: 0.4 },
};
const pad = {
  oscillator: { type: 'fatsawtooth', count: 3, spread: 22 },
  envelope: { attack: 0.25, sustain: 0.7, release: 1.2 },
};
const bass = { oscillator: { type: 'triangle' }, envelope: { attack: 0.01, sustain: 0.6, release: 0.3 } };

// One voice each: its loudness in decibels, and its notes with their length in beats.
const voices = [
  [lead, -13, 'D4:1.5 E4:0.5 F4:1 A4:1 Bb4:2 A4:1 F4:1 G4:1.5 A4:0.5 Bb4:1 D5:1 C#5:2 A4:2 D5:4'],
  [pad, -21, 'F4:4 F4:4 G4:4 E4:4 F4:4'],
  [pad, -21, 'D4:4 D4:4 D4:4 C#4:4 D4:4'],
  [pad, -21, 'A3:4 Bb3:4 Bb3:4 A3:4 A3:4'],
  [
    bass,
    -12,
    'D2:1 D2:0.5 D2:0.5 D2:2 Bb1:1 Bb1:0.5 Bb1:0.5 Bb1:2 G1:1 G1:0.5 G1:0.5 G1:2 A1:1 A1:0.5 A1:0.5 A1:2 D2:4',
  ],
];

const room = new Tone.Reverb({ decay: 2.6, wet: 0.35 }).toDestination();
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

await new Promise((resolve) => setTimeout(resolve, 14000));
for (const part of [...players, room]) part.dispose();
