// choose_again_on_phone.js ADDRESS FIRST SECOND: a guest sends a video, and chooses another one before all of it has gone up;
// that one's answer is lost, and so it is sent twice. What is no video isn't sent.
const assert = require('assert');
const phones = require('../../../testing/phones/phones.js');
const [address, first, second] = process.argv.slice(2);

phones.run(phones.onPhone('new', {isWeChat: true}, async phone => {
    const {page} = phone;
    const choose = async file => (await page.$('.files')).uploadFile(file);
    const line = await page.target().createCDPSession();
    await page.goto(address);
    await line.send('Network.enable');

    await choose(__filename);
    await phone.until(() => document.querySelector('.problem').innerText.includes('不是视频'));
    assert.equal(await page.$eval('.send', send => send.hidden), true);
    await phone.tap('.review .again');

    await line.send('Network.emulateNetworkConditions',
        {offline: false, latency: 10, downloadThroughput: 200000, uploadThroughput: 200000});
    await choose(first);
    await phone.tap('.send');
    await phone.until(() => parseFloat(document.querySelector('.bar i').style.width) > 5);
    await phone.tap('.review .again');
    await choose(second);
    console.log('the second one');
    await new Promise(resolve => process.stdin.once('data', resolve));
    await phone.tap('.send');
    await phone.until(() => !document.querySelector('.done').hidden || document.querySelector('.problem').innerText);
    if (await page.$('.done[hidden]')) await phone.tap('.send'); // some browsers send it again by themselves
    await page.waitForSelector('.done', {visible: true});
    assert.deepEqual(phone.errors, []);
    process.stdin.destroy();
}));
