/**
 * Rings two quick rising notes, the second 75 ms after the first, and waits for them to fade
 * before it disposes of the synth.
 */
const higher = 0; // semitones
const pitch = (note) => Tone.Frequency(note).transpose(higher).toNote();

const bell = new Tone.PolySynth(Tone.Synth, {
  oscillator: { type: 'triangle' },
  envelope: { attack: 0.002, decay: 0.35, sustain: 0, release: 0.3 },
}).toDestination();
bell.volume.value = -4;

const start = Tone.now() + 0.05;
bell.triggerAttackRelease(pitch('B5'), 0.07, start);
bell.triggerAttackRelease(pitch('E6'), 0.4, start + 0.075);

await new Promise((resolve) => setTimeout(resolve, 1000));
bell.dispose();
