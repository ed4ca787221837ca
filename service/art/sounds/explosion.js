const higher = 0; // semitones
const pitch = (note) => Tone.Frequency(note).transpose(higher).toFrequency();

const veil = new Tone.Filter({ type: 'lowpass', frequency: 4000, Q: 0.7 }).toDestination();
const debris = new Tone.NoiseSynth({
  noise: { type: 'brown' },
  envelope: { attack: 0.004, decay: 1.7, sustain: 0 },
}).connect(veil);
const boom = new Tone.MembraneSynth({
  pitchDecay: 0.12,
  octaves: 4,
  envelope: { attack: 0.001, decay: 0.9, sustain: 0 },
}).toDestination();
debris.volume.value = 2;
boom.volume.value = -11;

const start = Tone.now() + 0.05;
boom.triggerAttackRelease(pitch('D1'), 0.6, start);
debris.triggerAttackRelease(1.8, start);
veil.frequency.setValueAtTime(4000, start);
veil.frequency.exponentialRampToValueAtTime(140, start + 1.6);

await new Promise((resolve) => setTimeout(resolve, 2600));
for (const part of [boom, debris, veil]) part.dispose();
