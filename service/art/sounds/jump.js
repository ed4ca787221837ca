const higher = 0; // semitones
const pitch = (note) => Tone.Frequency(note).transpose(higher).toFrequency();

const voice = new Tone.Synth({
  oscillator: { type: 'square' },
  envelope: { attack: 0.005, decay: 0.2, sustain: 0.1, release: 0.05 },
}).toDestination();
voice.volume.value = -6;

const start = Tone.now() + 0.05;
voice.triggerAttackRelease(pitch('A3'), 0.22, start);
voice.frequency.exponentialRampToValueAtTime(pitch('F#5'), start + 0.22);

await new Promise((resolve) => setTimeout(resolve, 600));
voice.dispose();
