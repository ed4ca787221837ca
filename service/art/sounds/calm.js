/**
 * Plays a short, slow piece in five voices through a shared reverb, then frees the synths. The
 * voices are scheduled up front from one common start time, so they stay together only while their
 * beats add up to the same length, here 22.
 */
const higher = 0; // semitones
const beat = 0.65; // seconds

const lead = { oscillator: { type: 'triangle' }, envelope: { attack: 0.03, decay: 0.3, sustain: 0.5, release: 0.9 } };
const pad = {
  oscillator: { type: 'fatsine', count: 3, spread: 18 },
  envelope: { attack: 0.5, sustain: 0.7, release: 1.6 },
};
const bass = { oscillator: { type: 'triangle' }, envelope: { attack: 0.01, sustain: 0.6, release: 0.3 } };

// One voice each: its loudness in decibels, and its notes with their length in beats.
const voices = [
  [lead, -13, 'E5:1.5 F5:0.5 G5:2 E5:1 D5:1 C5:2 A4:1.5 C5:0.5 F5:1 E5:1 D5:3 G4:1 E5:1.5 D5:0.5 C5:4'],
  [pad, -21, 'G4:4 A4:4 A4:4 G4:4 G4:6'],
  [pad, -21, 'E4:4 E4:4 F4:4 D4:4 E4:6'],
  [pad, -21, 'C4:4 C4:4 C4:4 B3:4 C4:6'],
  [bass, -12, 'C3:4 A2:4 F2:4 G2:4 C3:6'],
];

const room = new Tone.Reverb({ decay: 2.6, wet: 0.4 }).toDestination();
await room.ready;
const start = Tone.now() + 0.1;
const players = voices.map(([sound, loudness, notes]) => {
  const player = new Tone.Synth(sound).connect(room);
  player.volume.value = loudness;
  let at = start;
  for (const note of notes.split(' ')) {
    const [name, beats] = note.split(':');
    // Sounding for 95% of its length leaves a small gap before the next note, so a one-voice synth
    // strikes it anew.
    player.triggerAttackRelease(Tone.Frequency(name).transpose(higher), beats * beat * 0.95, at);
    at += beats * beat;
  }
  return player;
});

// 22 beats of 0.65 seconds take 14.3 seconds; the rest lets the last notes fade.
await new Promise((resolve) => setTimeout(resolve, 15500));
for (const part of [...players, room]) part.dispose();
