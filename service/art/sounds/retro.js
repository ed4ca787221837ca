const higher = 0; // semitones
const beat = 0.4; // seconds

const lead = {
  oscillator: { type: 'pulse', width: 0.3 },
  envelope: { attack: 0.005, decay: 0.12, sustain: 0.4, release: 0.08 },
};
const pad = { oscillator: { type: 'square' }, envelope: { attack: 0.005, decay: 0.2, sustain: 0.15, release: 0.1 } };
const bass = { oscillator: { type: 'triangle' }, envelope: { attack: 0.01, sustain: 0.6, release: 0.3 } };

// One voice each: its loudness in decibels, and its notes with their length in beats.
const voices = [
  [
    lead,
    -13,
    'E5:1 G5:0.5 C6:1.5 B5:0.5 A5:0.5 G5:1.5 A5:0.5 G5:1 D5:1 C5:0.5 E5:0.5 A5:1 G5:0.5 E5:0.5 C5:1 A4:0.5 C5:0.5 F5:1 E5:1 D5:1 C5:0.5 G5:0.5 C6:2',
  ],
  [
    pad,
    -21,
    'C4:0.5 E4:0.5 G4:0.5 E4:0.5 C4:0.5 E4:0.5 G4:0.5 E4:0.5 B3:0.5 D4:0.5 G4:0.5 D4:0.5 B3:0.5 D4:0.5 G4:0.5 D4:0.5 C4:0.5 E4:0.5 A4:0.5 E4:0.5 C4:0.5 E4:0.5 A4:0.5 E4:0.5 C4:0.5 F4:0.5 A4:0.5 F4:0.5 B3:0.5 D4:0.5 G4:0.5 D4:0.5 E4:3',
  ],
  [bass, -12, 'C3:1 C3:1 G2:1 C3:1 G2:1 G2:1 D3:1 G2:1 A2:1 A2:1 E3:1 A2:1 F2:1 F2:1 G2:1 G2:1 C3:3'],
];

const room = new Tone.Reverb({ decay: 0.8, wet: 0.08 }).toDestination();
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

await new Promise((resolve) => setTimeout(resolve, 8500));
for (const part of [...players, room]) part.dispose();
