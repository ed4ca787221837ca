const higher = 0; // semitones
const pitch = (note) => Tone.Frequency(note).transpose(higher).toFrequency();

const echo = new Tone.FeedbackDelay({ delayTime: 0.09, feedback: 0.3, wet: 0.25 }).toDestination();
const beam = new Tone.Synth({
  oscillator: { type: 'fatsawtooth', count: 2, spread: 25 },
  envelope: { attack: 0.002, decay: 0.28, sustain: 0, release: 0.02 },
}).connect(echo);
beam.volume.value = 2;

const start = Tone.now() + 0.05;
beam.triggerAttackRelease(pitch('C7'), 0.3, start);
beam.frequency.exponentialRampToValueAtTime(pitch('D3'), start + 0.28);

await new Promise((resolve) => setTimeout(resolve, 700));
for (const part of [beam, echo]) part.dispose();
