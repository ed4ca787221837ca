const higher = 0; // semitones
const pitch = (note) => Tone.Frequency(note).transpose(higher).toNote();

const fanfare = new Tone.PolySynth(Tone.Synth, {
  oscillator: { type: 'fatsawtooth', count: 2, spread: 12 },
  envelope: { attack: 0.01, decay: 0.2, sustain: 0.5, release: 0.4 },
}).toDestination();
fanfare.volume.value = -7;

const start = Tone.now() + 0.05;
const notes = ['G4', 'B4', 'D5', 'G5'].map(pitch);
for (const [index, note] of notes.entries()) fanfare.triggerAttackRelease(note, 0.1, start + index * 0.11);
fanfare.triggerAttackRelease(notes, 0.7, start + notes.length * 0.11);

await new Promise((resolve) => setTimeout(resolve, 1800));
fanfare.dispose();
