// play-video.js ADDRESS NAME: opens the album at the address on a new phone and plays its first video, with its sound.
// Leaves a picture, NAME-video.png. All names lead to this machine.
const phones = require('./phones.js');
const [address, name] = process.argv.slice(2);

phones.run(phones.onPhone('new', {rules: 'MAP * 127.0.0.1'}, async phone => {
    await phone.page.goto(address);
    await phone.tap('.photo');
    await phone.tap('.viewer video');
    await phone.plays('.viewer video');
    await phone.page.screenshot({path: name + '-video.png'});
}));
