// live_on_phone.js ADDRESS: stays on a session's page while it is being shot, and says what it has seen so far.
const assert = require('assert');
const phones = require('../../../testing/phones/phones.js');
const [address] = process.argv.slice(2);

phones.run(phones.onPhone('old', {isWeChat: true}, async phone => {
    const {page} = phone;
    const shows = text => phone.until(text => document.body.innerText.includes(text), text);
    await page.goto(address);
    // It looks for news whenever the guest comes back to it, and so needn't be waited for.
    await page.evaluate(() => setInterval(() => document.dispatchEvent(new Event('visibilitychange')), 200));
    await shows('拍摄准备中');
    console.log('no photo yet');

    await phone.untilPictures(1);
    await shows('LIVE 直播中');
    await phone.tap('.photo');
    await shows('1 / 1');
    console.log('one photo');

    await shows('1 / 2'); // the photo that is being looked at stays
    await phone.tap('.viewer .close');
    await phone.untilPictures(2);
    console.log('two photos');

    // The first photo is taken again, while somebody looks at the rejected one.
    await phone.tap('.photo');
    const shown = () => page.$eval('.viewer .image', image => image.src), rejected = await shown();
    await phone.until(rejected => document.querySelector('.viewer .image').src !== rejected, rejected);
    assert.equal(await phone.text('.viewer .position'), '1 / 2');
    await phone.tap('.viewer .close');
    await phone.until(rejected => ![].some.call(document.images, image => image.src === rejected), rejected);
    await phone.untilPictures(2);
    console.log('another first photo');

    await shows('直播已结束 · 照片均可下载');
    console.log('the end');
    await shows('已上线 3 张照片');
    await page.screenshot({path: 'live.png'});
    assert.equal(phone.fetched(new URL(address).pathname.replace('index.html', 'beauty/')).length, 4, 'each photo once');
    assert.deepEqual(phone.errors, []);
}));
